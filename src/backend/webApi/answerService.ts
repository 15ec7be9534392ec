import { bodyLength, piecesOf, type HttpBody, type PiecedBody } from '../../../platform/http/body';
import { isSuccess } from '../../../platform/http/exchange';
import { isRedirect } from '../../../platform/http/redirect';
import { messageOf } from '../failure';
import { NotDelivered } from './ApiFailure';
import { refusalIn } from './askParameters';
import {
  withAcceptedCertificate,
  beginAnswer,
  isAnswered,
  noteAnswered,
  type Command,
} from './runningCommands';
import { postToService } from './serviceTransport';
import { waitForService } from './waitForService';

/**
 * Sends the result of a command to its service, and rejects if the service does not accept it. The service gets either a result
 * or a cancellation, never both.
 */
export async function answerService(
  command: Command,
  body: HttpBody,
  to?: { readonly url: string },
): Promise<void> {
  beginAnswer(command);
  const url = to?.url ?? command.responseUrl;
  const service = `Сервис ${new URL(url).host}`;
  const send = async (onProgress: () => void) => {
    const noted = withProgress(body, { onChunk: onProgress, onLast: () => noteAnswered(command) });
    // No total timeout, because results may be large and the connection slow. There is still a timeout for idle connections.
    const way = { url, keepsBody: true, statusOnly: true, timeout: Infinity };
    const answer = postToService(withAcceptedCertificate(command), noted, way);
    const { statusCode, data } = await answer.catch((error: unknown) => {
      const unsure = `${service} не подтвердил получение`;
      if (command.over.aborted) throw new NotDelivered(unsure);
      const reason = messageOf(error).replace(/^sendPOSTRequest: /, '');
      throw new NotDelivered(isAnswered(command) ? `${unsure}. ${reason}` : reason);
    });
    const refusal = refusalIn(data);
    if (refusal) throw new NotDelivered(`${service} не принял ответ: ${refusal}`);
    if (isRedirect(statusCode)) {
      throw new NotDelivered(
        `${service} не принял ответ, а направил на другую страницу (${statusCode}), возможно, для входа`,
      );
    }
    if (!isSuccess(statusCode)) throw new NotDelivered(`${service} не принял ответ (${statusCode})`);
  };
  await waitForService(command, url, send, { isResult: true });
}

interface Progress {
  /** Called after each chunk that was sent. */
  readonly onChunk: () => void;
  /** Called before the last chunk is sent. From then on the service may have everything, even if the connection breaks. */
  readonly onLast: () => void;
}

function withProgress(body: HttpBody, { onChunk, onLast }: Progress): PiecedBody {
  const length = bodyLength(body);
  return {
    length,
    async *pieces() {
      let left = length;
      for await (const piece of piecesOf(body)) {
        left -= Buffer.byteLength(piece);
        if (left <= 0) onLast();
        yield piece;
        onChunk();
      }
    },
  };
}
