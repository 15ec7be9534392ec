import { readFile, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { DEFAULT_TEMPLATES_SERT_DIR } from '../../constants/paths';
import { uuidv4 } from '../../shared/uuidv4';
import type { CertificateRequestTemplate } from '../../types/certificates';
import { replaceFile } from '../files';

/** Templates for certificate requests that the user has added. */
const PATH = join(DEFAULT_TEMPLATES_SERT_DIR, 'templates.json');

type Template = CertificateRequestTemplate;

/** Each change rewrites the whole file, so changes run one after another. */
let lastChange: Promise<unknown> = Promise.resolve();

function change(edit: (templates: readonly unknown[]) => readonly unknown[]): Promise<void> {
  const done = lastChange.then(async () => {
    const TEMPLATES = edit(await readOwnFile());
    await replaceFile(PATH, JSON.stringify({ TEMPLATES }, undefined, 2));
  });
  lastChange = done.catch(() => {});
  return done;
}

/**
 * Returns the templates in the file. If the file is damaged, renames it and throws an error; the next call starts with an empty
 * list.
 */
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

/** Returns the templates that the screen can show. Invalid ones stay in the file. */
export const readUserTemplates = async (): Promise<Template[]> =>
  (await readOwnFile()).map(withTexts).filter(isTemplate);

/** Adds the templates from another file of the same format, and returns them with their new UIDs. */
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

/**
 * Turns default values that are numbers into strings. Authors of templates may forget the quotes, for example around a tax
 * number.
 */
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

/** Whether an object contains only texts, numbers and flags, and lists of texts in `SettingsValues`. */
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

/** Checks everything that the screen relies on. Other properties may have any value. */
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
