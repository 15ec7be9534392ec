import { randomUUID } from 'node:crypto';
import type { Start } from '../../platform/shell';
import { parametersMethodOf } from '../../src/backend/webApi/parametersMethodOf';
import { parseCommandUrl } from '../../src/backend/webApi/parseCommandUrl';
import type { PendingAPIOperation } from '../../src/types/messages';
import { isCommandUrl } from './commandLine';

/** Returns a unique key for a command. The tab that the command opens gets the same key, so no other tab may have it. */
export const newCommandKey = (): string => `api-${randomUUID()}`;

/**
 * Returns the command of a web service that a start contains, so that the service can be told if the command never runs.
 * Undefined if there is no service to answer.
 */
export function serviceOrder({ args }: Start, key = newCommandKey()): PendingAPIOperation | undefined {
  const url = args.find(isCommandUrl);
  if (!url) return undefined;
  try {
    const { command, id, responseUrl } = parseCommandUrl(url);
    if (!responseUrl) return undefined;
    return { parsedURL: { id, key, responseUrl }, method: parametersMethodOf(command) };
  } catch {
    // The link is invalid, so there is no service to answer.
    return undefined;
  }
}
