const NUMBERED = ['processFileTab', 'processResult', 'reverseProcessTab', 'reverseProcessResult'];

/** The subfolder of the temp folder in which a tab keeps files of its own; nothing for tabs that have none. */
export const tabFolder = ({
  route,
  index,
}: {
  readonly route: string;
  readonly index: string;
}): string | undefined =>
  route === 'documents' ? route : NUMBERED.includes(route) ? route + index : undefined;

/** Whether a subfolder is that of a tab. Not those of orders: their services may still be waiting for what lies there. */
export const isTabFolder = (name: string): boolean =>
  name === 'documents' || (/\d$/.test(name) && NUMBERED.includes(name.replace(/\d+$/, '')));
