import { Tag, childrenOf, context, contextSet, readWhole, type BerValue } from '../asn1/ber';
import { der } from '../asn1/der';

export type GeneralName =
  | { readonly kind: 'email' | 'dns' | 'uri'; readonly text: string }
  | { readonly kind: 'directory'; readonly name: Uint8Array }
  | { readonly kind: 'ip'; readonly address: Uint8Array }
  | { readonly kind: 'other'; readonly raw: Uint8Array };

const TEXT_KINDS = { [context(1)]: 'email', [context(2)]: 'dns', [context(6)]: 'uri' } as const;

export function readGeneralName(value: BerValue): GeneralName {
  const kind = TEXT_KINDS[value.tag];
  if (kind) return { kind, text: Buffer.from(value.body).toString('latin1') };
  if (value.tag === contextSet(4))
    return { kind: 'directory', name: readWhole(value.body, Tag.sequence).raw };
  if (value.tag === context(7)) return { kind: 'ip', address: value.body };
  return { kind: 'other', raw: value.raw };
}

/** Reads the elements of a GeneralNames value, whatever its own tag is. */
export const readGeneralNames = (value: BerValue): GeneralName[] => childrenOf(value).map(readGeneralName);

export function encodeGeneralName(name: GeneralName): Uint8Array {
  switch (name.kind) {
    case 'email':
      return der(context(1), Buffer.from(name.text, 'latin1'));
    case 'dns':
      return der(context(2), Buffer.from(name.text, 'latin1'));
    case 'uri':
      return der(context(6), Buffer.from(name.text, 'latin1'));
    case 'directory':
      return der(contextSet(4), name.name);
    case 'ip':
      return der(context(7), name.address);
    case 'other':
      return name.raw;
  }
}
