/*
 * Converts between the ORG property of a card and two text fields of a contact: the first
 * component is the company, and the remaining ones are joined into one string.
 */
import { componentsOf, propertiesOf, structuredProperty, type VCard } from '../../../../platform/vcard/VCard';
import type { LocalContact } from '../../../types/contacts';

/** Separates the units of an organization in `organizationUnit`. A card lists them one by one, the largest first. */
const BETWEEN_UNITS = ' / ';

export function organizationOf(card: VCard): Record<'organization' | 'organizationUnit', string | undefined> {
  const named = propertiesOf(card, 'ORG')
    .map((one) => componentsOf(one).map((part) => part.trim()))
    .find((parts) => parts.some(Boolean));
  const [name, ...units] = named ?? [];
  return {
    organization: name || undefined,
    organizationUnit: units.filter(Boolean).join(BETWEEN_UNITS) || undefined,
  };
}

export function organizationProperty({ organization, organizationUnit }: LocalContact): VCard {
  const units = (organizationUnit ?? '').split(BETWEEN_UNITS).map((unit) => unit.trim());
  // The company keeps its place even when empty: for a unit alone, the parts are "" and "Касса",
  // so reading them back does not turn the unit into the company.
  const parts = [organization?.trim() ?? '', ...units.filter(Boolean)];
  return parts.some(Boolean) ? [structuredProperty('ORG', parts)] : [];
}
