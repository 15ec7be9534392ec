const NUMBERED = ['processFileTab', 'processResult', 'reverseProcessTab', 'reverseProcessResult'];

/** Returns the name of the subfolder in the temp folder that a tab uses for its files, or undefined if the tab needs none. */
export const tabFolder = ({
  route,
  index,
}: {
  readonly route: string;
  readonly index: string;
}): string | undefined =>
  route === 'documents' ? route : NUMBERED.includes(route) ? route + index : undefined;

/**
 * Whether a subfolder of the temp folder belongs to a tab, so that it can be deleted after the page has crashed. Folders of web
 * service commands do not, because a service may still wait for their files.
 */
export const isTabFolder = (name: string): boolean =>
  name === 'documents' || (/\d$/.test(name) && NUMBERED.includes(name.replace(/\d+$/, '')));
