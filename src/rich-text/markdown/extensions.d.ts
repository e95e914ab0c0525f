// These extensions of the parser bring no types of their own.
declare module "markdown-it-abbr" {
  const plugin: import("markdown-it").PluginSimple;
  export default plugin;
}
declare module "markdown-it-deflist" {
  const plugin: import("markdown-it").PluginSimple;
  export default plugin;
}
declare module "markdown-it-ins" {
  const plugin: import("markdown-it").PluginSimple;
  export default plugin;
}
declare module "markdown-it-mark" {
  const plugin: import("markdown-it").PluginSimple;
  export default plugin;
}
declare module "markdown-it-texmath" {
  interface FormulaRule {
    name: string;
    rex: RegExp;
    tag: string;
    tmpl: string;
  }
  const plugin: import("markdown-it").PluginWithOptions<{
    engine: { renderToString(formula: string, options?: object): string };
    delimiters?: string | string[];
    katexOptions?: object;
  }> & {
    /** By the name of their delimiters. */
    rules: Record<string, { inline: FormulaRule[]; block: FormulaRule[] }>;
  };
  export default plugin;
}
