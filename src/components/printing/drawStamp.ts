import { SECTION } from '../../constants/sections';
import { getPdfCertInfo } from '../../shared/certificates/certificateNames';
import { timestampOf } from '../../shared/text/timestampOf';
import { layOutStamp } from '../../store/documents/stamp/layOutStamp';
import { STAMP_TEXT } from '../../store/documents/stamp/stampText';
import type { ErrorMsg } from '../../types/errors';
import type { StampAreaSettings, StampPicture } from '../../types/pdfStamp';
import type { PkiItem } from '../../types/pkiItem';
import { composeInWorker } from './composeInWorker';
import { readLogo } from './readLogo';
import type { StampDocumentProps } from './StampDocument';

export interface DrawnStamp {
  /** To be laid over the `pdfMarkedArea` of the settings. */
  readonly picture: StampPicture;
  /** Why the logo is missing on it. */
  readonly errorMsgs: readonly ErrorMsg[];
}

/** Draws the stamp that a signature with this certificate gets; rejects with error records when there can be none. */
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
  const layout = layOutStamp(settings, lines, {
    hasLogo: logo !== undefined,
    hasBorder: addBorders,
    widthOf: measureText(),
  });
  const stampImage = await toPicture({
    size: layout.stampSize,
    lines,
    placement: position,
    hasBackground: addBackground,
    hasBorder: addBorders,
    logo,
  });
  const pdfToImg = stampImage.slice(stampImage.indexOf(',') + 1);
  return { picture: { ...layout, stampImage, pdfToImg }, errorMsgs };
}

/** The window has the face that stamps are set in. */
function measureText(): ((text: string) => number) | undefined {
  const canvas = document.createElement('canvas').getContext('2d');
  if (!canvas) return undefined;
  canvas.font = `${STAMP_TEXT.fontSize}px "Inter Variable"`;
  return (text) => canvas.measureText(text).width + text.length * STAMP_TEXT.letterSpacing;
}

async function toPicture(stamp: StampDocumentProps): Promise<string> {
  try {
    const bytes = await composeInWorker({ stamp });
    // Large, and only needed by those who have a stamp.
    const { rasterizePdfFirstPage } = await import('./rasterizePdfFirstPage');
    return await rasterizePdfFirstPage(bytes);
  } catch (error) {
    throw [
      {
        title: 'Не удалось создать штамп подписи',
        text: `drawStamp: ${String(error)}`,
        service: SECTION.documents,
        operation: 'Подпись',
        timestamp: timestampOf(),
      } satisfies ErrorMsg,
    ];
  }
}
