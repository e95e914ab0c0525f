/** The user's own things, or all that he may see. */
export function listed<Options, Answer>(
  service: { list(options: Options): Answer; listMine(options: Options): Answer },
  options: NoInfer<Options> & { mine: boolean },
): Answer {
  return options.mine ? service.listMine(options) : service.list(options);
}
