/*
 * Gives tests two synced accounts, anna and boris, on a test mail server. Deliveries are appended
 * to the inboxes of the two, so what a rule of one sends to the other comes in with the next sync.
 * A test file calls `useRules` once at its top level; its tests then set rules, write letters,
 * synchronize and compare what SMTP has collected. `people` is empty until `beforeAll` has run,
 * and each test starts without rules and with both logs emptied.
 */
import { beforeAll, beforeEach } from 'vitest';
import type { MailProcessingRule, RuleAction, RuleCondition } from '../../../types/mailRules';
import { dataBase } from '../../singletons';
import { useSenders } from '../sending/senders.fixture';
import { synchronizeAllMailAccounts } from '../sync/synchronizeAllMailAccounts';

/**
 * One counter for rule ids and Message-IDs, so that neither repeats from test to test.
 */
let numbers = 0;
const ALL: RuleCondition = { type: 'allIncoming', value: '', contacts: [] };
export const aRule = (changes: Partial<MailProcessingRule>): MailProcessingRule => ({
  id: `rule ${++numbers}`,
  enable: true,
  name: 'Правило',
  conditions: [ALL],
  action: {},
  ...changes,
});

/** The lines of a letter with attachments, for `write`. */
export const withFiles = (...names: string[]): string[] => [
  'Content-Type: multipart/mixed; boundary=b',
  '',
  '--b',
  'Content-Type: text/html',
  '',
  `<html><body class="x"><p>Akt${' 1'.repeat(300)}</p></body></html>`,
  ...names.flatMap((name) => [
    '--b',
    `Content-Disposition: attachment; filename="${name}"`,
    '',
    `content of ${name}`,
  ]),
  '--b--',
];

/** Creates two accounts and syncs them, so that their rules may answer and forward new letters. */
export function useRules(pushed: unknown[]) {
  const senders = useSenders();
  const { service, aSender } = senders;
  type Sender = Awaited<ReturnType<typeof aSender>>;
  const people = {} as Record<'anna' | 'boris', Sender>;

  /** Delivers a letter. `lines` may contain further headers, or headers and body. */
  const write = (to: readonly string[], subject: string, ...lines: string[]) => {
    // A usual header is left out if `lines` brings its own. The comparison is case-sensitive and
    // looks at body lines too.
    const has = (field: string) => lines.some((line) => line.startsWith(field));
    const usual = {
      'From:': 'From: Карл <karl@office.ru>',
      'Date:': `Date: ${new Date().toUTCString()}`,
      'Message-ID:': `Message-ID: <${++numbers}@office.ru>`,
    };
    const rest = Object.entries(usual).flatMap(([field, line]) => (has(field) ? [] : line));
    const head = [`To: ${to.join(', ')}`, `Subject: ${subject}`, ...rest];
    // The '' ends the headers if `lines` has only headers. After `withFiles`, which has its own
    // empty line, 'Text' falls behind the closing boundary.
    const source = Buffer.from([...head, ...lines, '', 'Text', ''].join('\r\n'));
    return service.deliver({ from: '', to, source });
  };

  /** Syncs until no more letters are sent. */
  const synchronize = async () => {
    // Two quiet runs in a row are needed, because a letter sent in one run may set off rules in
    // the next. Runs that send 1, 0 and 0 letters end the loop after the third. The limit of 12
    // stops rules that answer each other endlessly.
    for (let quiet = 0, run = 0; quiet < 2 && run < 12; run++) {
      const before = service.smtp.letters.length;
      await synchronizeAllMailAccounts(true);
      quiet = before === service.smtp.letters.length ? quiet + 1 : 0;
    }
  };

  beforeAll(async () => {
    for (const name of ['anna', 'boris'] as const) people[name] = await aSender(`${name}@office.ru`);
  });
  beforeEach(async () => {
    const { anna, boris } = people;
    for (const { accountId } of [anna, boris]) dataBase.setMailProcessingRules(accountId, []);
    // Set anew for each test, because tests replace it. Letters to other addresses, such as
    // vera's, reach no inbox.
    service.deliver = async ({ to, source: content }) => {
      for (const email of to) {
        const { session } = { 'anna@office.ru': anna, 'boris@office.ru': boris }[email] ?? {};
        await session?.appendMessageAsync('INBOX', { content }, 0);
      }
    };
    await write(['anna@office.ru', 'boris@office.ru'], 'Старое письмо');
    await synchronize();
    // Emptied in place, because the test file and its mock hold the same arrays.
    service.smtp.letters.length = pushed.length = 0;
  });

  return {
    ...senders,
    people,
    write,
    synchronize,
    // Each action becomes a rule of its own for all letters, in the given order. Earlier rules of
    // the account are replaced.
    setRules: ({ accountId }: Sender, ...actions: RuleAction[]) => {
      const rules = actions.map((action) => aRule({ action }));
      dataBase.setMailProcessingRules(accountId, rules);
      return rules;
    },
    sent: () => service.smtp.letters.map(({ from, to }) => `${from} > ${to.join()}`),
  };
}
