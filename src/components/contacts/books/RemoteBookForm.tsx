import InputAdornment from '@mui/material/InputAdornment';
import { styled } from '@mui/material/styles';
import { useState } from 'react';
import { haveSameJson } from '../../../shared/haveSameJson';
import { ChoiceField } from '../../common/fields/ChoiceField';
import { DialogButtonRow } from '../../common/dialogs/DialogButtonRow';
import { FieldFrame } from '../../common/fields/FieldFrame';
import { FieldRow } from '../../common/fields/FieldRow';
import { FormPage } from '../../common/fields/FormPage';
import { FormSection } from '../../common/fields/FormSection';
import { InputField } from '../../common/fields/InputField';
import { PasswordField } from '../../common/fields/PasswordField';
import { RadioLines } from '../../common/fields/RadioLines';
import { TickLine } from '../../common/fields/TickLine';
import { useSavedForm } from '../../common/fields/useSavedForm';
import { useCloseTab } from '../../shell/useCloseTab';
import { useUnsavedChanges } from '../../shell/useUnsavedChanges';

const Form = styled(FormPage)({ '& section': { paddingBlock: 12 } });

const Unit = styled(InputAdornment)(({ theme: { typography } }) => ({
  marginRight: 8,
  '& p': typography.body2,
}));

/** All values are strings; a checkbox is "1" or "0". */
export type BookValues<Name extends string> = Readonly<Record<Name, string>>;

export interface BookField<Name extends string> {
  readonly name: Name;
  readonly label: string;
  /** By default, a text field, or a select if there are `choices`. */
  readonly kind?: 'password' | 'tick' | 'radio';
  /** Labels of the options, by value. */
  readonly choices?: Readonly<Record<string, string>>;
  readonly placeholder?: string;
  readonly hint?: string;
  /** Unit shown after the value. */
  readonly unit?: string;
  /** Basic width in pixels; 300 by default. The fields of a line share the remaining space in the proportion of their widths. */
  readonly width?: number;
  readonly isShown?: (values: BookValues<Name>) => boolean;
  readonly errorOf?: (value: string) => string | undefined;
}

/** Fields by the name of their section. */
export type BookSections<Name extends string> = Readonly<Record<string, readonly BookField<Name>[]>>;

interface RemoteBookFormProps<Name extends string> {
  readonly sections: BookSections<Name>;
  readonly begun: BookValues<Name>;
  /** Resolves to false if saving has failed; the form then stays open. */
  readonly save: (values: BookValues<Name>) => Promise<boolean>;
}

/** Settings form for an address book on a server (LDAP or CardDAV). */
export function RemoteBookForm<Name extends string>({
  sections,
  begun: given,
  save,
}: RemoteBookFormProps<Name>) {
  const [begun] = useState(given);
  const [values, setValues] = useState(begun);
  useUnsavedChanges(!haveSameJson(values, begun));
  const [checked, setChecked] = useState<ReadonlySet<Name>>(new Set());

  const shown = Object.values(sections)
    .flat()
    .filter(({ isShown }) => isShown?.(values) ?? true);
  const [first] = shown;
  const errorOf = ({ name, kind, errorOf: find }: BookField<Name>): string | undefined =>
    find?.(kind === 'password' ? values[name] : values[name].trim());
  const close = useCloseTab();

  function change(name: Name, value: string): void {
    setValues({ ...values, [name]: value });
    setChecked(new Set([...checked].filter((one) => one !== name)));
  }

  function check(): BookValues<Name> | undefined {
    setChecked(new Set(shown.map(({ name }) => name)));
    if (shown.some(errorOf)) return undefined;
    // Do not trim passwords: spaces are part of them.
    const passwords = new Set(shown.flatMap(({ name, kind }) => (kind === 'password' ? name : [])));
    const trimmed = Object.entries<string>(values).map(([name, value]) => [
      name,
      passwords.has(name as Name) ? value : value.trim(),
    ]);
    return Object.fromEntries(trimmed) as BookValues<Name>;
  }

  const { form, button } = useSavedForm({
    check,
    save: async (checked) => {
      if (await save(checked)) close();
    },
  });

  function draw(field: BookField<Name>) {
    const { name, label, kind, choices, placeholder, hint, unit, width = 300 } = field;
    const value: string = values[name];
    const onChange = (next: string): void => change(name, next);
    if (kind === 'tick') {
      const tick = (): void => onChange(value === '1' ? '0' : '1');
      return <TickLine key={name} label={label} checked={value === '1'} onChange={tick} />;
    }
    const place = { flex: `${width} 1 ${width}px`, minWidth: 0 };
    if (choices && kind === 'radio')
      return (
        <FieldFrame key={name} {...{ label, width }}>
          <RadioLines {...{ label, value, choices, onChange }} />
        </FieldFrame>
      );
    if (choices)
      return (
        // The margin makes up for the space that text fields reserve for an error.
        <div key={name} style={{ ...place, marginBottom: 20 }}>
          <ChoiceField {...{ label, hint, value, choices, onChange }} />
        </div>
      );
    const Field = kind === 'password' ? PasswordField : InputField;
    return (
      <div key={name} style={place} onBlur={() => setChecked(new Set([...checked, name]))}>
        <Field
          {...{ label, hint, placeholder, value, onChange }}
          autoFocus={field === first && begun[name] === ''}
          error={checked.has(name) ? errorOf(field) : undefined}
          {...(unit && { endAdornment: <Unit position="end">{unit}</Unit> })}
        />
      </div>
    );
  }

  return (
    <>
      <Form {...form}>
        {Object.entries(sections).map(([title, fields]) => (
          <FormSection key={title} title={title}>
            <FieldRow>{fields.filter((field) => shown.includes(field)).map(draw)}</FieldRow>
          </FormSection>
        ))}
      </Form>
      <DialogButtonRow cancelAction={close} {...button} />
    </>
  );
}
