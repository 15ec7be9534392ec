import Button from '@mui/material/Button';
import Slide from '@mui/material/Slide';
import { useState } from 'react';
import { type ConnectionFailure, testConnection } from '../../../store/mail/accounts/testConnection';
import { useAppDispatch } from '../../../store/state';
import { DialogButtonRow } from '../../common/dialogs/DialogButtonRow';
import { FieldFrame } from '../../common/fields/FieldFrame';
import { FormSection } from '../../common/fields/FormSection';
import { LoadingOverlay } from '../../common/dialogs/LoadingOverlay';
import { useSavedForm } from '../../common/fields/useSavedForm';
import { useTabRoute } from '../../shell/tabPlace';
import { refreshedFolders } from '../folders/specialFolders';
import { SpecialFoldersPanel } from '../folders/SpecialFoldersPanel';
import { FOLDERS, FOLDERS_HINT } from '../folders/texts';
import { SettingsPage } from '../SettingsPage';
import { useAccount } from '../useAccount';
import { type ConnectionValues, paramsOf, valuesOf } from './connectionForm';
import { Fields } from './Fields';
import { MailAccountForm } from './MailAccountForm';
import { NameAndPeriod } from './NameAndPeriod';
import { useConnectionForm } from './useConnectionForm';

const SLIDE_MS = 300;

interface ConnectionTabProps {
  readonly accountId: number;
  /** Called with true when the form has unsaved changes, and with false when it has none. */
  readonly onEdited: (isEdited: boolean) => void;
}

/** Password and servers of an existing account. Changes are stored only after a successful login. */
export function ConnectionTab({ accountId, onEdited }: ConnectionTabProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { account, save } = useAccount(accountId);
  const params = account.mailAccountConnectionParams;
  const stored = valuesOf(params);
  const names = Object.keys(stored) as (keyof ConnectionValues)[];
  const { values, errors, change, leaveField, check, reset } = useConnectionForm(stored);
  const [failure, setFailure] = useState<ConnectionFailure>();
  const [areFoldersOpen, setAreFoldersOpen] = useState(false);
  const isEdited = names.some((name) => values[name] !== stored[name]);

  const edit = (changes: Partial<ConnectionValues>): void => {
    const next = change(changes);
    onEdited(names.some((name) => next[name] !== stored[name]));
  };
  const cancel = (): void => {
    reset(stored);
    setFailure(undefined);
    onEdited(false);
  };

  async function testAndSave(checked: ConnectionValues): Promise<void> {
    const connection = paramsOf(checked);
    setFailure(undefined);
    const answer = await dispatch(testConnection(route, connection));
    if ('side' in answer) {
      setFailure(answer);
      return;
    }
    onEdited(false);
    const mailFolders = refreshedFolders(params.mailFolders ?? {}, answer);
    const { capabilityCreateSpecialUse } = answer;
    const isStored = await save({
      mailAccountConnectionParams: { ...connection, mailFolders, capabilityCreateSpecialUse },
    });
    // The form still contains the changes that could not be stored, so they count as unsaved again.
    if (!isStored) onEdited(true);
  }

  const { isSaving, form, button } = useSavedForm({ check: () => check(names), save: testAndSave });
  const fields = { values, errors, change: edit };
  return (
    <>
      <SettingsPage {...form} sx={{ opacity: isSaving ? 0.5 : 1 }} onBlur={leaveField}>
        <MailAccountForm isStored {...fields} failure={failure} />
        <FormSection title="Дополнительно">
          <Fields>
            <NameAndPeriod {...fields} />
            <FieldFrame label={FOLDERS} hint={FOLDERS_HINT}>
              <Button
                variant="outlined"
                disabled={isEdited || Boolean(params.errorCount)}
                sx={{ alignSelf: 'flex-start' }}
                onClick={() => setAreFoldersOpen(true)}
              >
                Настроить
              </Button>
            </FieldFrame>
          </Fields>
        </FormSection>
      </SettingsPage>
      {isSaving && <LoadingOverlay disableBackground />}
      <Slide direction="up" in={isEdited} timeout={SLIDE_MS} mountOnEnter unmountOnExit>
        <div>
          <DialogButtonRow cancelAction={cancel} {...button} />
        </div>
      </Slide>
      <SpecialFoldersPanel
        accountId={accountId}
        isOpen={areFoldersOpen}
        close={() => setAreFoldersOpen(false)}
      />
    </>
  );
}
