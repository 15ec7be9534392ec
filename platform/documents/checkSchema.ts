import { type XmlDocument, XmlValidateError, XsdValidator } from 'libxml2-wasm';
import { loadXml } from './xmlText';

/** A place in a document that breaks a schema. */
export interface SchemaFault {
  readonly line: number;
  /** Russian where the rule is a common one. */
  readonly message: string;
}

export type SchemaVerdict =
  | { readonly state: 'valid' }
  /** The schema speaks of documents with another root element. */
  | { readonly state: 'otherKind' }
  | { readonly state: 'broken'; readonly faults: readonly SchemaFault[] };

/** Throws when the text is no schema, or one that needs other files. */
export function checkSchema(document: XmlDocument, schema: string): SchemaVerdict {
  return loadXml(schema, (xsd) => {
    const validator = XsdValidator.fromDoc(xsd);
    try {
      validator.validate(document);
      return { state: 'valid' };
    } catch (error) {
      if (!(error instanceof XmlValidateError)) throw error;
      const { details } = error;
      if (details.some(({ message }) => message.includes('No matching global declaration available')))
        return { state: 'otherKind' };
      return {
        state: 'broken',
        faults: details.map(({ line, message }) => ({ line, message: translate(message) })),
      };
    } finally {
      validator.dispose();
    }
  });
}

/** What follows the name of the element in the messages of libxml2. A value in them can be as long as the document. */
const RULES: readonly (readonly [RegExp, string])[] = [
  [
    /^, attribute '([^']+)': (?:\[facet '\w+'\] The value )?'(.*)' is not (?:a valid value of|accepted by) .*/,
    'недопустимое значение «$2» атрибута $1',
  ],
  [
    /^: (?:\[facet '\w+'\] The value )?'(.*)' is not (?:a valid value of|accepted by) .*/,
    'недопустимое значение «$1»',
  ],
  [/^: The attribute '([^']+)' is required but missing\./, 'нет обязательного атрибута $1'],
  [/^, attribute '([^']+)': The attribute '[^']+' is not allowed\./, 'лишний атрибут $1'],
  [/^: Missing child element\(s\)\..*/, 'не хватает вложенных элементов'],
  [/^: This element is not expected\..*/, 'элемент стоит не на своём месте'],
  [/^: Character content .* is not allowed .*/, 'лишний текст'],
];

function translate(message: string): string {
  const [, element = '', rule = ''] = /^Element '(?:\{[^}]*\})?([^']+)'(.+)$/.exec(message.trim()) ?? [];
  const known = RULES.find(([pattern]) => pattern.test(rule));
  return known ? `${element}: ${rule.replace(...known)}` : message.trim();
}
