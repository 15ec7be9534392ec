import { randomUUID } from 'node:crypto';
import { readMailto } from '../../shared/mail/readMailto';
import type { ParsedApiUrl } from '../../types/webApi';

const SCHEME = 'quorvex://';
const LOCAL_CALL = '        Локальный вызов';
const JSON_RPC = /^\{\s*"?jsonrpc"?\s*:\s*"?2\.0"?/;

/** The parts of a link. For a local call, the parameters and the id may be in the file `paramsFile`. */
export type CommandAddress = Omit<ParsedApiUrl, 'key'> & { readonly paramsFile?: string };

/** Parses "quorvex://COMMAND/REST", where REST identifies the caller. */
export function parseCommandUrl(url: string): CommandAddress {
  if (!url.toLowerCase().startsWith(SCHEME)) {
    throw new Error(`URL must start with quorvex:// protocol. Processed URL: ${withoutSecrets(url)}`);
  }
  const end = url.indexOf('/', SCHEME.length);
  if (end < 0) {
    throw new Error(`Malformed command URL. Command cannot be detected:${withoutSecrets(url)}`);
  }
  const command = url.slice(SCHEME.length, end).toLowerCase();
  return { command, ...callerOf(url.slice(end + 1)) };
}

function callerOf(rest: string): Omit<CommandAddress, 'command'> {
  if (JSON_RPC.test(rest)) return localCall(rest);
  if (/^file:\/\//i.test(rest)) return { ...localCall(''), paramsFile: rest };
  const address = new URL(rest);
  if (address.protocol === 'mailto:') {
    return localCall(JSON.stringify(letterTo(readMailto(`mailto:${address.pathname}`).To)));
  }
  return { responseUrl: rest, id: address.searchParams.get('id') ?? '', hostname: address.origin };
}

const localCall = (paramsJson: string) => ({
  responseUrl: '',
  id: randomUUID(),
  hostname: LOCAL_CALL,
  paramsJson,
});

const letterTo = (to: readonly string[]) => ({
  to,
  cc: [],
  bcc: [],
  subject: '',
  content: '',
  htmlContent: '',
});

/** Removes the query, which may contain access tokens of a service. */
const withoutSecrets = (url: string): string => url.split('?', 1)[0]!.slice(0, 200);
