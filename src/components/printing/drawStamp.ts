import type { ErrorMsg } from '../../types/errors';
import type { StampAreaSettings, StampPicture } from '../../types/pdfStamp';
import type { PkiItem } from '../../types/pkiItem';

export interface DrawnStamp {
  /** To be laid over the `pdfMarkedArea` of the settings. */
  readonly picture: StampPicture;
  /** Why the logo is missing on it. */
  readonly errorMsgs: readonly ErrorMsg[];
}

/** Draws the stamp that a signature with this certificate gets; rejects when there can be none. */
export function drawStamp(_settings: StampAreaSettings, _certificate?: PkiItem): Promise<DrawnStamp> {
  return Promise.reject(new Error('Stamps cannot be drawn yet'));
}
