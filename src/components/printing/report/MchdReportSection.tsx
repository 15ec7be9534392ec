import { Text, View } from '@react-pdf/renderer';
import { findKeyDescription } from './findKeyDescription';
import type { ReportedMchd } from './reportContents';
import { Line } from './reportLines';

interface Block {
  readonly name: string;
  readonly attributes: readonly (readonly [name: string, value: string])[];
  /** Of an element that has nothing else. */
  readonly text?: string;
}

/** The elements that say something, outer ones first and in the order of the document. */
export function renderMchdTree(name: string, element: unknown): Block[] {
  if (Array.isArray(element)) return element.flatMap((item) => renderMchdTree(name, item));
  if (typeof element !== 'object' || element === null) {
    const text = String(element ?? '').trim();
    return text ? [{ name, attributes: [], text }] : [];
  }
  const { $: attributes = {}, _: text, ...children } = element as Readonly<Record<string, unknown>>;
  const pairs = Object.entries(attributes as Readonly<Record<string, string>>);
  return [
    ...(pairs.length > 0 ? [{ name, attributes: pairs }] : renderMchdTree(name, text)),
    ...Object.entries(children).flatMap(([childName, child]) => renderMchdTree(childName, child)),
  ];
}

export function MchdReportSection({ xmlObject = {}, xsdObject }: ReportedMchd) {
  const [root] = Object.entries(xmlObject);
  if (!root) return null;
  const describe = (name: string) => (xsdObject ? findKeyDescription(name, xsdObject) : name);
  return renderMchdTree(...root).map(({ name, attributes, text }, index) => (
    <View key={index}>
      <Text style={{ marginTop: 8, fontSize: 14, lineHeight: 1.5 }} minPresenceAhead={20}>
        {describe(name)}
      </Text>
      {text && <Line label="">{text}</Line>}
      {attributes.map(([attribute, value]) => {
        const label = describe(attribute);
        return (
          <Line key={attribute} label={label ? `${label}: ` : ''}>
            {value}
          </Line>
        );
      })}
    </View>
  ));
}
