import { SECTION } from '../../constants/sections';
import { baseName } from '../../shared/files/baseName';
import { timestampOf } from '../../shared/text/timestampOf';
import { requestMain } from '../../store/requests/requestMain';
import type { ErrorMsg } from '../../types/errors';

/** In pixels: four for each point that the logo takes on a stamp. */
const MOST = { width: 192, height: 144 };

/** Returns an image file as a data URL, scaled down to the size that stamps need. Rejects with `ErrorMsg` records. */
export async function readLogo(path: string): Promise<string> {
  const bytes = await requestMain('readPicture', path);
  const picture = await createImageBitmap(new Blob([new Uint8Array(bytes)])).catch((error: unknown) => {
    throw [
      {
        title: `Не удалось открыть картинку ${baseName(path)}`,
        text: `readLogo: ${String(error)}`,
        service: SECTION.documents,
        operation: 'Загрузка файла',
        timestamp: timestampOf(),
      } satisfies ErrorMsg,
    ];
  });
  const scale = Math.min(1, MOST.width / picture.width, MOST.height / picture.height);
  const canvas = document.createElement('canvas');
  canvas.width = Math.ceil(picture.width * scale);
  canvas.height = Math.ceil(picture.height * scale);
  const context = canvas.getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  picture.close();
  return canvas.toDataURL();
}
