/** The texts of one folder's screens. Several may fill a namespace, each with keys of its own. */
export interface LocaleBundle {
  ns: string;
  en: Texts;
  cn: Texts;
}

export type Texts = { [key: string]: string | Texts };

/** A text that one of the languages lacks shows itself in the editor. */
export function defineLocaleBundle<const English extends Texts>(bundle: {
  ns: string;
  en: English;
  cn: Chinese<NoInfer<English>>;
}) {
  return bundle;
}

/** Chinese has one form where English tells one from many. */
type Chinese<English> = {
  [Key in keyof English as Key extends `${infer Stem}_${"one" | "other" | "plural"}`
    ? Stem
    : Key]: English[Key] extends string ? string : Chinese<English[Key]>;
};
