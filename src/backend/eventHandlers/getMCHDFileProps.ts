/*
 * Turns the XML file at a given path into JSON, together with the JSON of the first schema in
 * XSD_DIR that accepts it. The document and all schemas are read in parallel as text, each decoded
 * by the encoding that it declares, and only then parsed. A document that fits no schema still
 * yields its data, with the reasons in `errorMsgs`. An oversized or undecodable document rejects
 * the promise instead.
 */
import { readdir, readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { XmlDocument } from 'libxml2-wasm';
import { XSD_DIR } from '../../constants/paths';
import { FileEncodingError } from '../../shared/files/FileEncodingError';
import type { ErrorMsg, ServiceResult } from '../../types/errors';
import type { MCHDFileProps } from '../../types/powersOfAttorney';
import { asErrorMsg, failure } from '../failure';
import { getFileInfo, statIfExists } from '../files';

/** Far more than a power of attorney needs. Parsing a larger file would block the main process. */
const MAX_BYTES = 1024 * 1024;
const MAX_FAULTS = 5;

export function getXMLEncoding(bytes: Uint8Array, fileName: string): string {
  // The declaration is ASCII, so it can be read as UTF-8 even if the rest is in windows-1251, for
  // example. A UTF-8 character takes at most 4 bytes, so 400 bytes suffice for 100 characters.
  const start = Buffer.from(bytes.subarray(0, 400)).toString('utf8').slice(0, 100);
  const encoding = /encoding=["']([^"']+)["']/i.exec(start)?.[1];
  if (encoding) return encoding;
  throw new FileEncodingError(`Не удалось определить кодировку файла ${fileName}`, fileName);
}

async function readXml(path: string, fileName: string): Promise<string> {
  // Called for its exception: a pipe or device is refused before `readFile` could wait on it
  // forever. If the file is missing, `readFile` reports that.
  await statIfExists(path);
  const bytes = await readFile(path);
  // With `fatal`, malformed bytes throw instead of silently becoming replacement characters.
  return new TextDecoder(getXMLEncoding(bytes, fileName), { fatal: true }).decode(bytes);
}

interface Schema {
  readonly name: string;
  readonly text: string;
}

const schemaFailure = (error: unknown, name: string): ErrorMsg => {
  const what = error instanceof FileEncodingError ? name : 'доверенности';
  return asErrorMsg(error, 'getMCHDFileProps', { title: `Не удалось проверить схему ${what}` });
};

const readSchemas = async (): Promise<(Schema | { readonly name: string; readonly error: unknown })[]> => {
  const names = (await readdir(XSD_DIR)).filter((name) => extname(name) === '.xsd').sort();
  // A schema that cannot be read becomes an entry with its error, so it does not reject the whole
  // list.
  return Promise.all(
    names.map((name) =>
      readXml(join(XSD_DIR, name), name).then(
        (text) => ({ name, text }),
        (error: unknown) => ({ name, error }),
      ),
    ),
  );
};

/** The schema that a document satisfies, or why there is none. */
function findSchema(
  document: XmlDocument,
  schemas: Awaited<ReturnType<typeof readSchemas>>,
  { checkSchema }: typeof import('../../../platform/documents/checkSchema'),
): { readonly text?: string; readonly errorMsgs: ErrorMsg[] } {
  // Errors of unusable schemas. Only returned if no other schema matches the document.
  const errorMsgs: ErrorMsg[] = [];
  const faults: string[] = [];
  for (const schema of schemas) {
    try {
      // Sends a reading error through the same `catch` as an error of `checkSchema`, and the loop
      // goes on.
      if ('error' in schema) throw schema.error;
      const verdict = checkSchema(document, schema.text);
      if (verdict.state === 'valid') return { text: schema.text, errorMsgs: [] };
      if (verdict.state === 'broken')
        faults.push(
          ...verdict.faults.map(({ line, message }) => `${schema.name}, строка ${line}: ${message}`),
        );
    } catch (error) {
      errorMsgs.push(schemaFailure(error, schema.name));
    }
  }
  // The limit spans all schemas: with 3 faults from the first and 4 from the second, 3 and 2 are
  // shown.
  const reason = faults.slice(0, MAX_FAULTS).join('\n') || 'Документов этого вида нет ни в одной из схем';
  if (schemas.length === 0)
    errorMsgs.push(failure({ title: `Не удалось найти схемы доверенностей в папке ${XSD_DIR}` }));
  const unknown = failure({ title: 'Файл не соответствует схемам доверенности', text: reason });
  return { errorMsgs: [unknown, ...errorMsgs] };
}

/** Reads a power of attorney and finds the schema that it satisfies. */
export async function getMCHDFileProps(path: string): Promise<ServiceResult<MCHDFileProps[]>> {
  let fileInfo;
  try {
    fileInfo = await getFileInfo(path);
  } catch (error) {
    return { data: [], errorMsgs: [error as ErrorMsg] };
  }
  // Checked before anything is read. A file of exactly 1048576 bytes still passes.
  if (fileInfo.size > MAX_BYTES) throw new Error('Файл слишком велик для доверенности');
  const [schemas, text] = await Promise.all([readSchemas(), readXml(path, fileInfo.name)]);
  // Imported only here, because the parser takes a while to load and is rarely needed.
  const [checking, { removeSignatures }, { xmlTreeWithArrays }, { loadXml }] = await Promise.all([
    import('../../../platform/documents/checkSchema'),
    import('../../../platform/documents/xmlSignature/removeSignatures'),
    import('../../../platform/documents/xmlTree'),
    import('../../../platform/documents/xmlText'),
  ]);
  return loadXml(text, (document) => {
    const schema = findSchema(document, schemas, checking);
    const xsdObject = schema.text && JSON.stringify(loadXml(schema.text, xmlTreeWithArrays));
    // Must follow `findSchema`, which checks the document with its signatures, and precede the
    // conversion, so that `xmlObject` lacks them.
    removeSignatures(document);
    const xmlObject = JSON.stringify(xmlTreeWithArrays(document));
    return {
      data: [{ fileInfo, xmlObject, ...(xsdObject && { xsdObject }) }],
      errorMsgs: schema.errorMsgs,
    };
  });
}
