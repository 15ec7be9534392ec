import type { StampAreaSettings } from '../../../types/pdfStamp';
import type { DocumentsState } from '../documentsState';

/**
 * The stamp of a tab with the pages that get it, as runs and profiles take it; nothing when the tab has none. Its
 * pictures stay behind: whoever signs has them drawn for that signature.
 */
export function imageAreaOf(
  { pdfArbitraryArea, pdfCertificationArea }: DocumentsState,
  fullRoute: string,
): StampAreaSettings | undefined {
  const stamp = pdfCertificationArea[fullRoute];
  const { pageNumbers = [1], pagesSelection = 'all' } = pdfArbitraryArea[fullRoute] ?? {};
  if (!stamp) return undefined;
  const { stampImage: _, ...area } = { ...stamp.pdfMarkedArea, pdfToImg: '' };
  return { ...stamp, pdfMarkedArea: area, pageNumbers, pagesSelection };
}
