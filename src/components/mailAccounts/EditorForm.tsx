import { styled } from '@mui/material/styles';
import { type ReactNode, type RefObject, useId, useState } from 'react';
import { DialogButtonRow } from '../common/DialogButtonRow';
import { PanelBody } from '../common/layout';

const Form = styled('form')({ display: 'flex', flexDirection: 'column', gap: 24 });

interface EditorFormProps {
  readonly ref: RefObject<HTMLFormElement | null>;
  readonly acceptTitle: string;
  readonly cancelTitle: string;
  readonly cancel: () => void;
  readonly submit: () => Promise<void>;
  /** `SettingWrapper`s with numbers. */
  readonly children: ReactNode;
}

export function EditorForm({ ref, acceptTitle, cancelTitle, cancel, submit, children }: EditorFormProps) {
  const id = useId();
  const [isBusy, setIsBusy] = useState(false);

  async function save(): Promise<void> {
    setIsBusy(true);
    await submit();
    setIsBusy(false);
  }

  return (
    <>
      <PanelBody inert={isBusy}>
        <Form
          ref={ref}
          id={id}
          noValidate
          onSubmit={(event) => {
            event.preventDefault();
            if (!isBusy) void save();
          }}
        >
          {children}
        </Form>
      </PanelBody>
      <DialogButtonRow
        form={id}
        acceptTitle={acceptTitle}
        disabled={isBusy}
        cancelTitle={cancelTitle}
        cancelAction={cancel}
      />
    </>
  );
}
