import { readFile, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { DEFAULT_TEMPLATES_SERT_DIR } from '../../constants/paths';
import { uuidv4 } from '../../shared/uuidv4';
import type { CertificateRequestTemplate } from '../../types/certificates';
import { replaceFile } from '../files';

/** The user's own templates of certificate requests. */
const PATH = join(DEFAULT_TEMPLATES_SERT_DIR, 'templates.json');

type Template = CertificateRequestTemplate;

/** Each change reads the whole file and writes it anew, so they come one after the other. */
let lastChange: Promise<unknown> = Promise.resolve();

function change(edit: (templates: readonly unknown[]) => readonly unknown[]): Promise<void> {
  const done = lastChange.then(async () => {
    const TEMPLATES = edit(await readOwnFile());
    await replaceFile(PATH, JSON.stringify({ TEMPLATES }, undefined, 2));
  });
  lastChange = done.catch(() => {});
  return done;
}

/** A file that is there but cannot be understood is put aside, never written over; the next try begins a new one. */
async function readOwnFile(): Promise<unknown[]> {
  const text = await readFile(PATH, 'utf8').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return '';
    throw error;
  });
  if (text.trim() === '') return [];
  try {
    return templatesIn(text);
  } catch (cause) {
    const aside = `${PATH}.damaged-${Date.now()}`;
    await rename(PATH, aside);
    throw new Error(`Файл шаблонов повреждён и сохранён как ${aside}`, { cause });
  }
}

/** Those that the screen can show; others stay in the file. */
export const readUserTemplates = async (): Promise<Template[]> =>
  (await readOwnFile()).map(withTexts).filter(isTemplate);

/** Adds the templates of a file that has the same form; gives them as they were added. */
export async function addUserTemplates(path: string): Promise<Template[]> {
  const added = templatesIn(await readFile(path, 'utf8')).map((entry, i) => {
    const template = withTexts(entry);
    if (!isTemplate(template)) throw new Error(`Шаблон № ${i + 1} составлен неверно`);
    const isUnnamed = template.FriendlyName === '';
    return { ...template, ...(isUnnamed && { FriendlyName: 'Пользовательский шаблон' }), UID: uuidv4() };
  });
  await change((templates) => [...templates, ...added]);
  return added;
}

export const removeUserTemplate = (uid: string): Promise<void> =>
  change((templates) => templates.filter((template) => !isRecord(template) || template.UID !== uid));

function templatesIn(text: string): unknown[] {
  const file: unknown = JSON.parse(text.replace(/^\ufeff/, ''));
  if (!isRecord(file) || !Array.isArray(file.TEMPLATES)) throw new Error('В файле нет списка TEMPLATES');
  return file.TEMPLATES;
}

const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Whoever writes such a file may leave out the quotes of a number that a field begins with, such as that of a firm. */
const withTexts = (template: unknown): unknown =>
  isRecord(template) && Array.isArray(template.RDN)
    ? { ...template, RDN: template.RDN.map(withText) }
    : template;

const withText = (field: unknown): unknown =>
  isRecord(field) && typeof field.DefaultValue === 'number'
    ? { ...field, DefaultValue: String(field.DefaultValue) }
    : field;

const isListOf = (value: unknown, isFit: (entry: unknown) => boolean): boolean =>
  Array.isArray(value) && value.every(isFit);

const isText = (value: unknown): boolean => typeof value === 'string';

const isOptional = (value: unknown, isFit: (entry: unknown) => boolean): boolean =>
  value === undefined || value === null || isFit(value);

/** What the screen shows of a field or a setting: texts, numbers and flags, and lists of texts to choose from. */
const isSetting = (value: unknown): value is Readonly<Record<string, unknown>> =>
  isRecord(value) &&
  Object.entries(value).every(([name, entry]) =>
    name === 'SettingsValues'
      ? isOptional(entry, (choices) => isListOf(choices, isText))
      : typeof entry !== 'object' || entry === null,
  );

const isUsageList = (value: unknown): boolean =>
  isListOf(value, (entry) => isSetting(entry) && isText(entry.Name));

const isNameField = (field: unknown): boolean =>
  isSetting(field) && /^\d+(\.\d+)+$/.test(String(field.Oid)) && isOptional(field.DefaultValue, isText);

/** The screen relies on these; whatever else a template holds is passed on. */
export function isTemplate(template: unknown): template is Template {
  if (!isRecord(template) || !isRecord(template.Extensions)) return false;
  const { FriendlyName, Description, RDN, Extensions } = template;
  const { KeyUsage, ExtendedKeyUsage, ...settings } = Extensions as Readonly<Record<string, unknown>>;
  return (
    [FriendlyName, Description].every((text) => isOptional(text, isText)) &&
    isListOf(RDN, isNameField) &&
    isOptional(KeyUsage, isUsageList) &&
    isOptional(ExtendedKeyUsage, isUsageList) &&
    Object.values(settings).every((setting) => isOptional(setting, isSetting))
  );
}
