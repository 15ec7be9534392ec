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
  /** Properties to merge into the `pdfMarkedArea` of the settings. */
  readonly picture: StampPicture;
  /** Why the logo is missing, if it could not be read. */
  readonly errorMsgs: readonly ErrorMsg[];
}

/** Draws the stamp for a signature with this certificate. Rejects with `ErrorMsg` records if that fails. */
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

/** Returns a function that measures text in the font of the stamp, which the window has loaded. */
function measureText(): ((text: string) => number) | undefined {
  const canvas = document.createElement('canvas').getContext('2d');
  if (!canvas) return undefined;
  canvas.font = `${STAMP_TEXT.fontSize}px "Inter Variable"`;
  return (text) => canvas.measureText(text).width + text.length * STAMP_TEXT.letterSpacing;
}

async function toPicture(stamp: StampDocumentProps): Promise<string> {
  try {
    const bytes = await composeInWorker({ stamp });
    // Loaded on demand, because the module is large and only needed for stamps.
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
