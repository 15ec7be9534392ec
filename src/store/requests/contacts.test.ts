/*
 * Checks that conversion errors are ignored as long as one certificate could be read, and are
 * thrown otherwise.
 */
import { expect, it, vi } from 'vitest';
import { loadLdapContactCertificates } from './contacts';

/**
 * Hoisted because `vi.mock` runs before the imports and its factory needs this function.
 */
const convert = vi.hoisted(() => vi.fn<() => Promise<unknown>>());
vi.mock('./requestMain', () => ({ requestMain: convert }));
// With no rows, loading would reject before it converts anything.
vi.mock('./database', () => ({ queryDatabase: () => Promise.resolve([{ x509: 'a' }, { x509: 'b' }]) }));

it('gives the certificates of somebody of whom a directory also tells what is none', async () => {
  const errorMsgs = [{ title: 'Не удалось конвертировать сертификат ' }];
  convert.mockResolvedValueOnce({ data: [{ hash: 'a' }], errorMsgs });
  expect(await loadLdapContactCertificates(1)).toEqual([{ hash: 'a' }]);
  convert.mockResolvedValueOnce({ data: [], errorMsgs });
  await expect(loadLdapContactCertificates(1)).rejects.toBe(errorMsgs);
});
