import { randomUUID } from 'node:crypto';
import { readMailto } from '../../shared/mail/readMailto';
import type { ParsedApiUrl } from '../../types/webApi';

const SCHEME = 'quorvex://';
const LOCAL_CALL = '        Локальный вызов';
const JSON_RPC = /^\{\s*"?jsonrpc"?\s*:\s*"?2\.0"?/;

/** What an address says by itself. The parameters of a local call may stand in a file, and its id with them. */
export type CommandAddress = Omit<ParsedApiUrl, 'key'> & { readonly paramsFile?: string };

/** Reads "quorvex://COMMAND/REST", where the rest says who calls. */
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

/** Queries of services carry their tokens. */
const withoutSecrets = (url: string): string => url.split('?', 1)[0]!.slice(0, 200);
