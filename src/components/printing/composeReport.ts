import type { ReportDocumentProps } from './reportContents';

/** Composes a report on A4 pages; gives the bytes of a PDF document. */
export function composeReport(_contents: ReportDocumentProps): Promise<Uint8Array> {
  return Promise.reject(new Error('Reports cannot be composed yet'));
}
