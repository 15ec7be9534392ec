import type { StampAreaSettings } from '../../../types/pdfStamp';
import type { DocumentsState } from '../documentsState';

/** Returns the printed stamp of a tab and its pages, if there is one. Leaves out pictures, because each run draws its own. */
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
