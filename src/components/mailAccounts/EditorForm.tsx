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
  /** Looks for folders, too, and gives what is to be saved. */
  readonly check: () => Promise<Checked | undefined>;
  readonly save: (checked: Checked) => Promise<void>;
  /** `SettingWrapper`s with numbers. */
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
