import { bodyLength, piecesOf, type HttpBody, type PiecedBody } from '../../../platform/http/body';
import { isSuccess } from '../../../platform/http/exchange';
import { isRedirect } from '../../../platform/http/redirect';
import { messageOf } from '../failure';
import { NotDelivered } from './ApiFailure';
import { refusalIn } from './askParameters';
import { asAcceptedNow, beginAnswer, isAnswered, noteAnswered, type Command } from './runningCommands';
import { postToService } from './serviceTransport';
import { waitForService } from './waitForService';

/**
 * Tells a service how its order has ended, and rejects unless the service takes that. It hears it, or that nothing comes of
 * its order, and never both.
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
    const noted = whenHandedOver(body, { onTaken: onProgress, onLast: () => noteAnswered(command) });
    // Results may be large and the line slow: it takes as long as something moves.
    const way = { url, keepsBody: true, statusOnly: true, timeout: Infinity };
    const answer = postToService(asAcceptedNow(command), noted, way);
    const { statusCode, data } = await answer.catch((error: unknown) => {
      const unsure = `${service} не подтвердил получение`;
      if (command.over.aborted) throw new NotDelivered(unsure);
      const reason = messageOf(error).replace(/^sendPOSTRequest: /, '');
      throw new NotDelivered(isAnswered(command) ? `${unsure}. ${reason}` : reason);
    });
    if (isRedirect(statusCode)) {
      throw new NotDelivered(
        `${service} не принял ответ, а направил на другую страницу (${statusCode}), возможно, для входа`,
      );
    }
    if (!isSuccess(statusCode)) throw new NotDelivered(`${service} не принял ответ (${statusCode})`);
    const refusal = refusalIn(data);
    if (refusal) throw new NotDelivered(`${service} не принял ответ: ${refusal}`);
  };
  await waitForService(command, url, send, { isResult: true });
}

interface Progress {
  /** The line has taken a piece. */
  readonly onTaken: () => void;
  /** The last piece goes: from then on the other side may have everything, whatever becomes of the connection. */
  readonly onLast: () => void;
}

function whenHandedOver(body: HttpBody, { onTaken, onLast }: Progress): PiecedBody {
  const length = bodyLength(body);
  return {
    length,
    async *pieces() {
      let left = length;
      for await (const piece of piecesOf(body)) {
        left -= Buffer.byteLength(piece);
        if (left <= 0) onLast();
        yield piece;
        onTaken();
      }
    },
  };
}
