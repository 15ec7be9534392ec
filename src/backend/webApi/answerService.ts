import type { HttpBody } from '../../../platform/http/body';
import type { PostAnswer } from '../httpTransport';
import { beginAnswer, type Command } from './runningCommands';
import { postToService } from './serviceTransport';

/** Tells a service how its order has ended. It hears that, or that nothing comes of it, and never both. */
export function answerService(
  command: Command,
  body: HttpBody,
  to?: { readonly url: string },
): Promise<PostAnswer> {
  beginAnswer(command);
  return postToService(command, body, to);
}
