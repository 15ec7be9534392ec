import { createReadStream } from 'node:fs';
import type { MailOperationResult } from '../../../types/mailResults';
import { asErrorMsg, failure } from '../../failure';
import { replaceFile } from '../../files';
import { letterSource } from './letterSource';

/** Usual file mode, before the umask. The default of `replaceFile`, 0o600, would keep other users from opening the letter. */
const USUAL_MODE = 0o666;

/** Writes the source of a letter to a file, and replaces an existing one. */
export async function saveMessageToFile({
  msgId,
  savePath,
}: {
  readonly msgId: number;
  readonly savePath: string;
}): Promise<MailOperationResult> {
  try {
    const source = await letterSource(msgId);
    if (!source)
      throw failure({ title: 'Не удалось получить содержимое сообщения', text: 'saveMessageToFile: ' });
    await replaceFile(
      savePath,
      'file' in source ? createReadStream(source.file) : source.content,
      USUAL_MODE,
    );
    return { status: true, suberrors: [] };
  } catch (error) {
    throw asErrorMsg(error, 'saveMessageToFile', { title: 'Не удалось сохранить сообщение' });
  }
}
