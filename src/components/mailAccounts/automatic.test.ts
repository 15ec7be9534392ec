import { expect, it } from 'vitest';
import type { MailingSettings, RuleAction, RuleCondition } from '../../types/mailRules';
import { mailingErrors, newMailing } from './mailings/mailingForm';
import { asSize, formOf, ruleErrors, ruleOf, withType } from './rules/ruleForm';
import { actionsInWords, conditionsInWords } from './rules/ruleInWords';
import { uniqueCopyName } from './uniqueCopyName';

const NOTHING_MISSING = { hasTarget: true, missing: new Set<string>() };
const aCondition = (changes: Partial<RuleCondition>): RuleCondition => ({
  ...{ type: 'subject', value: 'счёт', contacts: [] },
  ...changes,
});
const aRule = (conditions: readonly RuleCondition[], action: RuleAction = { markAsRead: true }) => ({
  ...{ id: 'rule', enable: false, name: 'Счета', error: true },
  ...{ conditions, action },
});

it.each([
  ['Отчёт', [], 'Отчёт'],
  ['Отчёт', ['Отчёт'], 'Отчёт (1)'],
  ['Отчёт', ['Отчёт', 'Отчёт (3)'], 'Отчёт (4)'],
  ['Отчёт', ['Отчёт (1)'], 'Отчёт (2)'],
  ['Отчёт', ['Отчёт за май (7)'], 'Отчёт'],
  ['Отчёт (2)', ['Отчёт'], 'Отчёт (2)'],
  ['Отчёт (2)', ['Отчёт', 'Отчёт (2)'], 'Отчёт (3)'],
])('names "%s" beside %j', (name, others, unique) => {
  expect(
    uniqueCopyName(
      name,
      others.map((other) => ({ name: other })),
    ),
  ).toBe(unique);
});

it('keeps a rule that is saved as it was opened, but for its switch and its failure', () => {
  const conditions = [
    aCondition({ matchSeverity: 'not contain' }),
    aCondition({ type: 'status', status: 'encrypted', value: '' }),
  ];
  const rule = aRule(conditions, { moveTo: false, moveToFolderId: 7, finishProcessing: true });
  const saved = ruleOf(formOf(rule, [rule]), rule, [rule]);
  expect(saved).toMatchObject({ id: 'rule', name: 'Счета', enable: true, conditions, action: rule.action });
  expect(saved).not.toHaveProperty('error');
});

it('offers each kind of condition the comparisons that it has', () => {
  const ofText = aRule([aCondition({ type: 'date', matchSeverity: 'contain' })]);
  const [condition] = formOf(ofText, []).conditions;
  expect(condition).toMatchObject({ matchSeverity: '<' });
  expect(withType(condition!, 'subject')).toMatchObject({ matchSeverity: 'contain', value: '' });
  // Earlier versions could also compare with a single day.
  const ofOneDay = aRule([
    aCondition({ type: 'date', matchSeverity: '==', value: '2024-03-04T21:00:00.000Z' }),
  ]);
  expect(ruleOf(formOf(ofOneDay, []), ofOneDay, []).conditions).toMatchObject(ofOneDay.conditions);
  const [sameText] = formOf(aRule([aCondition({ type: 'subject', matchSeverity: '==' })]), []).conditions;
  expect(withType(sameText!, 'date')).toMatchObject({ matchSeverity: '<' });
  expect(['0,5', '012', '0'].map(asSize)).toEqual(['0.5', '12', '']);
});

it.each<[string, RuleCondition, RuleAction, string[]]>([
  ['a condition without a kind', aCondition({ type: 'default' }), { markAsRead: true }, ['Укажите условие']],
  ['a blank text', aCondition({ value: ' ' }), { markAsRead: true }, ['Заполните поле']],
  [
    'a size that is none',
    aCondition({ type: 'size', value: '1.' }),
    { markAsRead: true },
    ['Неверный формат'],
  ],
  [
    'an address that is none',
    aCondition({ type: 'sender', contacts: [{ email: 'анна@' }] }),
    { markAsRead: true },
    [''],
  ],
  ['no action', aCondition({}), {}, ['Выберите действие']],
  [
    'actions without what they need',
    aCondition({}),
    { autoReply: true, autoForward: true, saveAttachments: true },
    ['Введите текст', 'Заполните поле', 'Выберите папку'],
  ],
])('refuses a rule with %s', (_, condition, action, errors) => {
  const form = formOf(aRule([condition], action), []);
  expect(Object.values(ruleErrors(form, NOTHING_MISSING))).toEqual(errors);
});

it('tells in a few lines what a rule does', () => {
  const many = [
    aCondition({ type: 'sender', contacts: [{ email: 'a@x.ru' }, { email: 'b@x.ru' }] }),
    aCondition({ type: 'status', status: 'signed', matchSeverity: 'contain' }),
    aCondition({ type: 'date', matchSeverity: '>', value: new Date(2026, 4, 2).toISOString() }),
    aCondition({}),
    aCondition({}),
  ];
  const action = { moveTo: true, moveToFolderId: 7, markAsRead: true };
  const rule = aRule(many, action);
  expect(conditionsInWords(rule)).toEqual([
    'Если "От кого" содержит a@x.ru, b@x.ru',
    'и письмо подписано',
    'и "Дата" после 02.05.2026',
    'еще 2 условия',
  ]);
  const places = { folders: { 1: [{ id: 7, decodedName: 'Счета' }] }, accounts: [] };
  expect(actionsInWords(rule, places)).toEqual([
    '- Поместить в папку "Счета" для аккаунта "Имя аккаунта не найдено"',
    '- Пометить как прочитанное',
  ]);
});

it.each([
  ['/home/a/out/', '/home/a/./in/../out', 'linux', true],
  ['/home/a/out', '/home/a/Out', 'linux', false],
  ['D:\\out', 'd:/OUT\\', 'win32', true],
  ['/home/a/out', '/home/a/out/sent', 'linux', false],
])('moves no file from %s to the same folder, written as %s on %s: %s', (from, to, platform, isSame) => {
  const mailing: MailingSettings = {
    ...newMailing([]),
    foldersPaths: [{ value: from }],
    recipients: [{ email: 'a@x.ru' }],
    sentFileActions: 'move',
    folderPathForProcessed: to,
  };
  const errors = mailingErrors(mailing, new Set(), platform);
  expect(Object.keys(errors)).toEqual(isSame ? ['folderPathForProcessed'] : []);
});
