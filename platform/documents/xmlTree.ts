import { XmlCData, type XmlDocument, XmlElement, XmlText } from 'libxml2-wasm';
import { loadXml } from './xmlText';

/**
 * An element: its text, or a record with the attributes under "$", the text under "_" and the children under their names.
 * Children with the same name are in an array.
 */
export type XmlTree = string | { readonly [name: string]: XmlTree | readonly XmlTree[] };

/** Returns the root element under its name. Omits white space between elements. */
export const readXmlTree = (text: string): Exclude<XmlTree, string> =>
  loadXml(text, ({ root }) => recordOf([[nameOf(root), treeOf(root, false)]]));

/** Like `readXmlTree`, but children are always in arrays, even if a name occurs only once. */
export const xmlTreeWithArrays = ({ root }: XmlDocument): Exclude<XmlTree, string> =>
  recordOf([[nameOf(root), treeOf(root, true)]]);

const nameOf = ({ prefix, name }: XmlElement): string => (prefix ? `${prefix}:${name}` : name);

/** The record has no prototype, because an element may be called "__proto__". */
const recordOf = (entries: readonly (readonly [string, XmlTree | XmlTree[]])[]) =>
  Object.assign(Object.create(null), Object.fromEntries(entries)) as Exclude<XmlTree, string>;

function treeOf(element: XmlElement, areAllListed: boolean): XmlTree {
  const children = new Map<string, XmlTree[]>();
  let text = '';
  for (let node = element.firstChild; node; node = node.next) {
    if (node instanceof XmlText || node instanceof XmlCData) text += node.content;
    if (!(node instanceof XmlElement)) continue;
    const name = nameOf(node);
    const sameName = children.get(name);
    const child = treeOf(node, areAllListed);
    if (sameName) sameName.push(child);
    else children.set(name, [child]);
  }
  const attributes = [
    ...Object.entries(element.nsDeclarations).map(([prefix, uri]) => [
      prefix ? `xmlns:${prefix}` : 'xmlns',
      uri,
    ]),
    ...element.attrs.map(({ prefix, name, value }) => [prefix ? `${prefix}:${name}` : name, value]),
  ] as [string, string][];
  if (attributes.length === 0 && children.size === 0) return text;
  return recordOf([
    ...(text.trim() ? [['_', text] as const] : []),
    ...(attributes.length > 0 ? [['$', recordOf(attributes)] as const] : []),
    ...[...children].map(
      ([name, values]) => [name, areAllListed || values.length > 1 ? values : values[0]!] as const,
    ),
  ]);
}
