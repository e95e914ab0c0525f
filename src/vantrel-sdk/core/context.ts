import { VantrelError } from "./errors.ts";
import { filledText } from "./values.ts";

/** What one edition's working context consists of, and what belongs to what. */
export interface ContextShape<Field extends string> {
  name: "Cloud" | "Private";
  /** With the names that files and agents know, in their order. */
  fields: Readonly<Record<Field, string>>;
  /** A context is whole without them. */
  optional: readonly Field[];
  /** Another value of the key leaves the others behind: they were parts of the old one. */
  contains: Partial<Readonly<Record<Field, readonly Field[]>>>;
  environment: Readonly<Record<Field, string>>;
}

export type ContextValues<Field extends string> = { [F in Field]?: string | null | undefined };

/** The choice that a client works with. Client, executor and services share one object, so a new choice reaches all. */
export abstract class WorkingContext<Field extends string> {
  /**
   * Set while a saved choice exists and nobody could say whether it is this user's. Then nothing may be guessed in its
   * place: jobs would run, and be billed, somewhere else.
   */
  unconfirmed?: unknown = undefined;

  constructor(values: ContextValues<Field> = {}) {
    this.assign(values);
  }

  abstract get shape(): ContextShape<Field>;

  get values(): { [F in Field]?: string } {
    const own = this as unknown as Record<Field, string | undefined>;
    return Object.fromEntries(fieldsOf(this.shape).map((field) => [field, own[field]])) as never;
  }

  /** Absent values leave what is there; null clears. */
  assign(values: ContextValues<Field>): this {
    for (const field of fieldsOf(this.shape)) {
      const value = values[field];
      if (value !== undefined) Object.assign(this, { [field]: value ?? undefined });
    }
    return this;
  }

  replace(values: ContextValues<Field>): this {
    for (const field of fieldsOf(this.shape)) Object.assign(this, { [field]: values[field] ?? undefined });
    return this;
  }

  toJSON(): Record<string, string | null> {
    const { values } = this;
    return Object.fromEntries(
      fieldsOf(this.shape).map((field) => [this.shape.fields[field], values[field] ?? null]),
    );
  }

  /** Why a field that a call needs isn't there. */
  missing(field: Field, message: string): unknown {
    return (
      this.unconfirmed ?? new VantrelError("CONTEXT_SELECTION_REQUIRED", message, { details: { field } })
    );
  }
}

export function fieldsOf<Field extends string>(shape: ContextShape<Field>): Field[] {
  return Object.keys(shape.fields) as Field[];
}

/** Later sources win; blank values never clear earlier ones. */
export function mergeContextSources<Field extends string>(
  shape: ContextShape<Field>,
  ...sources: ContextValues<Field>[]
): { [F in Field]?: string } {
  const merged: { [F in Field]?: string } = {};
  for (const source of sources) {
    const given = fieldsOf(shape).flatMap((field) => {
      const value = filledText(source[field]);
      return value === undefined ? [] : [[field, value] as const];
    });
    for (const [field, value] of given) {
      if (value !== merged[field]) for (const part of shape.contains[field] ?? []) delete merged[part];
    }
    for (const [field, value] of given) merged[field] = value;
  }
  return merged;
}

export function contextFromEnvironment<Field extends string>(
  shape: ContextShape<Field>,
): ContextValues<Field> {
  return Object.fromEntries(
    fieldsOf(shape).map((field) => [field, process.env[shape.environment[field]] || undefined]),
  ) as ContextValues<Field>;
}
