import { randomUUID } from 'node:crypto';
import type { Start } from '../../platform/shell';
import { parametersMethodOf } from '../../src/backend/webApi/parametersMethodOf';
import { parseCommandUrl } from '../../src/backend/webApi/parseCommandUrl';
import type { PendingAPIOperation } from '../../src/types/messages';
import { isCommandUrl } from './commandLine';

/** Of a command: no other one ever has it, and no tab of the user. */
export const newCommandKey = (): string => `api-${randomUUID()}`;

/** What a web service has ordered by a start of the program, before anybody has looked at it. */
export function serviceOrder({ args }: Start, key = newCommandKey()): PendingAPIOperation | undefined {
  const url = args.find(isCommandUrl);
  if (!url) return undefined;
  try {
    const { command, id, responseUrl } = parseCommandUrl(url);
    if (!responseUrl) return undefined;
    return { parsedURL: { id, key, responseUrl }, method: parametersMethodOf(command) };
  } catch {
    // It names nobody who could be answered.
    return undefined;
  }
}
