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
  const plugin: import("markdown-it").PluginWithOptions<{
    engine: { renderToString(formula: string, options?: object): string };
    delimiters?: string | string[];
    katexOptions?: object;
  }>;
  export default plugin;
}
