import { styled } from '@mui/material/styles';
import { type ReactNode, type RefObject, useId } from 'react';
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
  return (
    <>
      <PanelBody>
        <Form
          ref={ref}
          id={id}
          noValidate
          onSubmit={(event) => {
            event.preventDefault();
            void submit();
          }}
        >
          {children}
        </Form>
      </PanelBody>
      <DialogButtonRow form={id} acceptTitle={acceptTitle} cancelTitle={cancelTitle} cancelAction={cancel} />
    </>
  );
}
