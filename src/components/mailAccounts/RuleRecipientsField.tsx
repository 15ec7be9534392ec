import FormHelperText from '@mui/material/FormHelperText';
import { styled } from '@mui/material/styles';
import { useState } from 'react';
import { getEmail, parseRecipient, personWithAddress } from '../../shared/mail/addresses';
import { readRecipients } from '../../store/mail/drafts/recipients';
import { useAppDispatch } from '../../store/state';
import type { NamedAddress } from '../../types/mailRules';
import { FieldError } from '../common/fields/FieldError';
import { FieldFrame } from '../common/fields/FieldFrame';
import { AddressField } from '../composer/AddressField';
import { ChooseRecipientsPanel } from '../composer/ChooseRecipientsPanel';

const Field = styled('div')(({ theme: { look, palette } }) => ({
  minHeight: look.size.field,
  padding: '3px 8px',
  border: `1px solid ${look.line.field}`,
  borderRadius: look.radius.control,
  '&:focus-within': { outline: `${look.focus.width}px solid ${look.focus.color}`, outlineOffset: 1 },
  '&.failed': { borderColor: palette.error.main },
}));

const asEntry = ({ name = '', email }: NamedAddress): string =>
  personWithAddress(name === email ? '' : name, email);

/** Parses "ООО А/Б / info@ab.ru". The name can contain slashes, the address cannot. */
const nameBeforeSlash = (text: string): readonly Required<NamedAddress>[] => {
  const [, name, email] = /^(.*\S)\s*\/\s*([^\s/]+@[^\s/]+)$/.exec(text.trim()) ?? [];
  return name && email ? [{ name, email }] : [];
};

const isSame = (one: NamedAddress, email: string): boolean => one.email.toLowerCase() === email.toLowerCase();

/** Replaces an address. If the new one is already in the list, only one of them stays. */
const corrected = (list: readonly NamedAddress[], entry: string, email: string): readonly NamedAddress[] =>
  list
    .map((one) => (asEntry(one) === entry ? { name: email, email } : one))
    .filter((one, place, all) => all.findIndex((other) => isSame(other, one.email)) === place);

interface RuleRecipientsFieldProps {
  readonly label: string;
  readonly value: readonly NamedAddress[];
  /** Error message. Empty if addresses are invalid, because these are already marked. */
  readonly error?: string;
  /** The latest correspondents of the account. */
  readonly recent: readonly string[];
  /** Number of addresses that are shown while the field has no focus; all if undefined. */
  readonly limit?: number;
  readonly onChange: (value: readonly NamedAddress[]) => void;
}

/** Field for the addresses in a rule or a mailing. */
export function RuleRecipientsField({
  label,
  value,
  error,
  recent,
  limit,
  onChange,
}: RuleRecipientsFieldProps) {
  const dispatch = useAppDispatch();
  /** Addresses that are chosen in the panel of contacts. Undefined while it is closed. */
  const [pending, setPending] = useState<readonly NamedAddress[]>();

  const withAdded = (
    list: readonly NamedAddress[],
    text: string | readonly string[],
  ): readonly NamedAddress[] => {
    const added = dispatch((_, getState) => readRecipients(getState(), text));
    const named = [...recent.map(parseRecipient), ...[text].flat().flatMap(nameBeforeSlash)];
    const listed = new Set(list.map(({ email }) => email.toLowerCase()));
    const others = added.filter(({ email }) => {
      const address = email.toLowerCase();
      return !listed.has(address) && listed.add(address);
    });
    return [
      ...list,
      ...others.map(({ name, email }) => ({
        name: name || named.find((one) => isSame(one, email))?.name || email,
        email,
      })),
    ];
  };
  const without = (list: readonly NamedAddress[], entries: readonly string[]): readonly NamedAddress[] => {
    const gone = new Set(entries.map((entry) => getEmail(entry).toLowerCase()));
    return list.filter(({ email }) => !gone.has(email.toLowerCase()));
  };

  const chosen = new Set((pending ?? value).map(({ email }) => email.toLowerCase()));

  return (
    <FieldFrame label={label} error={error !== undefined}>
      <Field className={error === undefined ? undefined : 'failed'}>
        <AddressField
          {...{ label, recent }}
          // After an error, all addresses are shown, because any of them may be invalid.
          limit={error === undefined ? limit : undefined}
          entries={value.map(asEntry)}
          add={(text) => onChange(withAdded(value, text))}
          remove={(entry) => onChange(without(value, [entry]))}
          change={(entry, email) => onChange(corrected(value, entry, email))}
          showAll={() => setPending(value)}
        />
      </Field>
      <FormHelperText role="alert" sx={{ minHeight: 16 }}>
        {error && <FieldError text={error} />}
      </FormHelperText>
      <ChooseRecipientsPanel
        isOpen={pending !== undefined}
        close={() => setPending(undefined)}
        accept={() => {
          onChange(pending ?? value);
          setPending(undefined);
        }}
        isChosen={(entry) => chosen.has(getEmail(entry).toLowerCase())}
        add={(people) => setPending((list = value) => withAdded(list, people))}
        remove={(people) => setPending((list = value) => without(list, people))}
      />
    </FieldFrame>
  );
}
