import type { StampAreaSettings } from '../../../types/pdfStamp';
import type { DocumentsState } from '../documentsState';

/** The stamp of a tab with the pages that get it, as runs and profiles take it; nothing when the tab has none. */
export function imageAreaOf(
  { pdfArbitraryArea, pdfCertificationArea }: DocumentsState,
  fullRoute: string,
): StampAreaSettings | undefined {
  const stamp = pdfCertificationArea[fullRoute];
  const { pageNumbers = [1], pagesSelection = 'all' } = pdfArbitraryArea[fullRoute] ?? {};
  return stamp && { ...stamp, pageNumbers, pagesSelection };
}
