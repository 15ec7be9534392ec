/*
 * Checks the sentences that explain to the user why a certificate is not valid. The first test
 * runs whole chains: it sets the trusted certificates and revocation lists, verifies a certificate
 * and compares the reasons, which run from the certificate up to the root. Its steps depend on
 * their order, since each builds on the trust set before it. The other tests pass a single
 * hand-made link straight to `chainVerdict`.
 */
import { expect, it, vi } from 'vitest';
import { configureProvider, pki } from '../../../platform/crypto';
import { forgedWorld, PERSON, TestAuthority, testWorld } from '../../../platform/crypto/test/openssl';
import { aProviderFolder, trustWorld } from '../../../platform/crypto/test/providerFolder';
import { parseCertificate } from '../../../platform/crypto/x509/certificate';
import { shortDate } from '../../shared/text/dates';
import { chainVerdict } from './chainVerdict';
import { verifyCertChainPromise } from './OstrelCryptoAPI';
import { describeChain } from './pkiItems';

const { root, issuer, ...people } = testWorld();
const day = '\\d{1,2} [а-я]+ \\d{4} г\\.';

it('says in one sentence why a member of a chain is not valid, and nothing about the valid ones', async () => {
  const withdrawn = new TestAuthority({ subject: '/CN=Закрытый УЦ' }, root);
  const client = withdrawn.issue({ subject: '/CN=Клиент', extensions: PERSON });
  root.revoke(withdrawn);
  // The lists are drawn up after `revoke`, so that the root's list can name the withdrawn
  // authority.
  const lists = [issuer.revocationList(), withdrawn.revocationList(), root.revocationList()];
  trustWorld({ ...testWorld(), revocationLists: lists });
  const reasons = async (certificate: Uint8Array, ...companions: TestAuthority[]) => {
    const asked = pki.Certificate.import(certificate);
    // Companions are extra certificates that travel with the one being checked, so a chain can be
    // built through an issuer that is not in the trusted world.
    asked.handle = {
      ...asked.handle,
      companions: companions.map((one) => pki.Certificate.import(one.certificate).data),
    };
    // A valid member gives `true` and an invalid one its sentence, so one array shows both.
    return describeChain(await verifyCertChainPromise(asked)).map(({ status, reason }) => reason ?? status);
  };
  expect(await reasons(people.ivan.certificate)).toEqual([true, true, true]);
  expect(await reasons(people.revoked.certificate)).toEqual([
    expect.stringMatching(`^Сертификат отозван ${day}$`),
    true,
    true,
  ]);
  expect(await reasons(people.expired.certificate)).toEqual([
    expect.stringMatching(`^Срок действия истёк ${day}$`),
    true,
    true,
  ]);
  // The same revocation reads differently by position: the client is told about its issuer, the
  // issuer about itself.
  expect(await reasons(client.certificate, withdrawn)).toEqual([
    expect.stringMatching(`^Сертификат издателя «Закрытый УЦ» отозван ${day}$`),
    expect.stringMatching(`^Сертификат отозван ${day}$`),
    true,
  ]);
  // Without its companion the issuer cannot be found, so the chain ends after one link.
  expect(await reasons(client.certificate)).toEqual([
    'Нет сертификата издателя «Закрытый УЦ»: импортируйте его в раздел «Удостоверяющие центры»',
  ]);

  const early = issuer.issue({ subject: '/CN=Рано', notBefore: new Date(Date.now() + 9 * 86_400_000) });
  expect((await reasons(early.certificate))[0]).toMatch(
    new RegExp(`^Срок действия начнётся ${day}: .*проверьте дату на этом компьютере$`),
  );

  configureProvider(aProviderFolder());
  trustWorld(forgedWorld());
  expect(await reasons(people.ivan.certificate)).toEqual([
    'Нужен другой сертификат издателя «Выпускающий УЦ»: импортируйте его в раздел «Удостоверяющие центры»',
  ]);

  configureProvider(aProviderFolder());
  const untrusted =
    'Корневого сертификата «Корневой УЦ» нет среди доверенных: если доверяете этому центру, импортируйте его отдельным файлом в раздел «Удостоверяющие центры»';
  // An untrusted root is the gravest fault for each of the three members, and the sentence names
  // the root, not the member.
  expect(await reasons(people.ivan.certificate, issuer, root)).toEqual([untrusted, untrusted, untrusted]);
  trustWorld({ ...testWorld(), revocationLists: [] });
  const unknown =
    'Не удалось узнать, не отозван ли сертификат: импортируйте список отзыва его издателя в раздел «Списки отзыва»';
  expect(await reasons(people.ivan.certificate)).toEqual([unknown, unknown, true]);
  const ivan = pki.Certificate.import(people.ivan.certificate);
  expect(describeChain(await verifyCertChainPromise(ivan))[0]).toMatchObject({ isUnproven: true });

  // If the computer's clock is slow, another CRL would not help.
  trustWorld(testWorld());
  // Three hours back, the lists just issued lie in the future. Only `Date` is faked, so real
  // timers still drive the asynchronous work.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 3 * 3_600_000 });
  const [slow] = await reasons(people.ivan.certificate);
  vi.useRealTimers();
  expect(slow).toMatch(
    /^Не удалось узнать, не отозван ли сертификат: .*Проверьте дату и время на этом компьютере$/,
  );
});

it('asks for a list that can still clear an expired certificate, and says whose that is', () => {
  const certificate = parseCertificate(people.expired.certificate);
  // `revocationUnknown` is the only fault given, so the advice depends on the past `notAfter`
  // alone.
  const links = [{ certificate, faults: ['revocationUnknown'] as const }];
  const chain = { state: 'invalid', reason: 'revocationUnknown', links } as const;
  expect(chainVerdict(chain, 'службы штампов времени')[0]?.reason).toBe(
    `Не удалось узнать, не отозван ли сертификат службы штампов времени: нужен список отзыва, выпущенный до ${shortDate(certificate.notAfter)}`,
  );
});

it('says that an authority has not answered, where the certificate names its services', () => {
  // The address only has to be present in the certificate: `chainVerdict` reads it from the parsed
  // fields and sends no request.
  const extensions = ['authorityInfoAccess = OCSP;URI:http://ocsp.office.ru'];
  const certificate = parseCertificate(issuer.issue({ subject: '/CN=Иван', extensions }).certificate);
  const links = [{ certificate, faults: ['revocationUnknown'] as const }];
  const [verdict] = chainVerdict({ state: 'invalid', reason: 'revocationUnknown', links });
  expect(verdict).toMatchObject({
    isUnanswered: true,
    reason: expect.stringMatching('центр не ответил$') as string,
  });
});
