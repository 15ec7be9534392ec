import type { ClosedTab } from '../deleteTabData';

const NUMBERED = ['processFileTab', 'processResult', 'reverseProcessTab', 'reverseProcessResult'];

/** The subfolder of the temp folder in which a tab keeps files of its own; nothing for tabs that have none. */
export const tabFolder = ({ route, index }: ClosedTab): string | undefined =>
  route === 'documents' ? route : NUMBERED.includes(route) ? route + index : undefined;
