import { type XmlDocument, XmlValidateError, XsdValidator } from 'libxml2-wasm';
import { loadXml } from './xmlText';

export interface SchemaFault {
  readonly line: number;
  /** In Russian for common rules, else the English message of libxml2. */
  readonly message: string;
}

export type SchemaVerdict =
  | { readonly state: 'valid' }
  /** The schema does not declare the document's root element. */
  | { readonly state: 'otherKind' }
  | { readonly state: 'broken'; readonly faults: readonly SchemaFault[] };

/** Throws if `schema` is not a valid schema, or needs other files. */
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

/**
 * Patterns for messages of libxml2, without the name of the element at the start. They must not backtrack much, because a
 * message can contain a value as long as the document.
 */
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
