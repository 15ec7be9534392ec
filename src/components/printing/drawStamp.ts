import { getPdfCertInfo } from '../../shared/certificateNames';
import { layOutStamp } from '../../store/documents/stamp/layOutStamp';
import type { ErrorMsg } from '../../types/errors';
import type { StampAreaSettings, StampPicture } from '../../types/pdfStamp';
import type { PkiItem } from '../../types/pkiItem';
import { composeInWorker } from './composeInWorker';
import { readLogo } from './readLogo';

export interface DrawnStamp {
  /** To be laid over the `pdfMarkedArea` of the settings. */
  readonly picture: StampPicture;
  /** Why the logo is missing on it. */
  readonly errorMsgs: readonly ErrorMsg[];
}

/** Draws the stamp that a signature with this certificate gets; rejects when there can be none. */
export async function drawStamp(settings: StampAreaSettings, certificate?: PkiItem): Promise<DrawnStamp> {
  const { logotype, isHiddenLogo, addBackground, addBorders = false } = settings.mockupSettings ?? {};
  let errorMsgs: readonly ErrorMsg[] = [];
  let logo: string | undefined;
  if (logotype && !isHiddenLogo) {
    logo = await readLogo(logotype).catch((reasons: readonly ErrorMsg[]) => {
      errorMsgs = reasons;
      return undefined;
    });
  }
  const { central = [], position } = settings.requisitesSettings ?? {};
  const lines = getPdfCertInfo(certificate, central);
  const layout = layOutStamp(settings, lines, { hasLogo: logo !== undefined, hasBorder: addBorders });
  const bytes = await composeInWorker({
    stamp: {
      size: layout.stampSize,
      lines,
      placement: position,
      hasBackground: addBackground,
      hasBorder: addBorders,
      logo,
    },
  });
  // Large, and only needed by those who have a stamp.
  const { pageToPicture } = await import('./pageToPicture');
  const stampImage = await pageToPicture(bytes);
  const pdfToImg = stampImage.slice(stampImage.indexOf(',') + 1);
  return { picture: { ...layout, stampImage, pdfToImg }, errorMsgs };
}
