import { styled } from '@mui/material/styles';
import type { ReactNode } from 'react';
import { DialogButtonRow } from '../common/dialogs/DialogButtonRow';
import { PanelBody } from '../common/layout';
import { useSavedForm } from '../common/fields/useSavedForm';

const Form = styled('form')({ display: 'flex', flexDirection: 'column', gap: 24 });

interface EditorFormProps<Checked> {
  readonly acceptTitle: string;
  readonly cancelTitle: string;
  readonly cancel: () => void;
  /**
   * Returns what is to be saved, or undefined if the form has errors. It also checks folders on the disk, so it is asynchronous.
   */
  readonly check: () => Promise<Checked | undefined>;
  readonly save: (checked: Checked) => Promise<void>;
  /** Numbered sections, each a `SettingWrapper`. */
  readonly children: ReactNode;
}

export function EditorForm<Checked>({
  acceptTitle,
  cancelTitle,
  cancel,
  check,
  save,
  children,
}: EditorFormProps<Checked>) {
  const { form, button } = useSavedForm({ check, save });
  return (
    <>
      <PanelBody>
        <Form {...form}>{children}</Form>
      </PanelBody>
      <DialogButtonRow
        {...button}
        acceptTitle={acceptTitle}
        cancelTitle={cancelTitle}
        cancelAction={cancel}
      />
    </>
  );
}
