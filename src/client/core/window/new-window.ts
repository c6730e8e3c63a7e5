/** By which of its clicks a browser opens a link elsewhere. */
export const opensElsewhere = (click: {
  readonly shiftKey?: boolean;
  readonly ctrlKey?: boolean;
  readonly metaKey?: boolean;
}): boolean => Boolean(click.shiftKey || click.ctrlKey || click.metaKey);
