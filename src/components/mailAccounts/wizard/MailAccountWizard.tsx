/*
 * Adds a mail account in two steps that share one connection form. The button row runs `checkStep`
 * and then the save function of the open step. In the first step that is `connect`, which tests
 * the connection and opens the second step with the folders found on the server. In the second
 * step it is `add`, which creates required folders that the server lacks, and then dispatches the
 * complete account record. A failed test, a refused folder or an address already in use keeps the
 * user in the wizard with a message.
 */
import Chip from '@mui/material/Chip';
import Step from '@mui/material/Step';
import StepContent from '@mui/material/StepContent';
import StepLabel from '@mui/material/StepLabel';
import Stepper from '@mui/material/Stepper';
import { styled } from '@mui/material/styles';
import { useState } from 'react';
import { addAccount } from '../../../store/mail/accounts/addAccount';
import { createServerFolders, refusedFolders } from '../../../store/mail/accounts/createServerFolders';
import { type ConnectionFailure, testConnection } from '../../../store/mail/accounts/testConnection';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { DialogButtonRow } from '../../common/dialogs/DialogButtonRow';
import { FormSection } from '../../common/fields/FormSection';
import { LoadingOverlay } from '../../common/dialogs/LoadingOverlay';
import { useSavedForm } from '../../common/fields/useSavedForm';
import { useTabRoute } from '../../shell/tabPlace';
import { useUnsavedChanges } from '../../shell/useUnsavedChanges';
import { type ConnectionValues, paramsOf, serversFor, valuesOf } from '../connection/connectionForm';
import { Fields } from '../connection/Fields';
import { FormNote } from '../connection/FormNote';
import { MailAccountForm } from '../connection/MailAccountForm';
import { NameAndPeriod } from '../connection/NameAndPeriod';
import { useConnectionForm } from '../connection/useConnectionForm';
import { ReportsTick } from '../folders/ReportsTick';
import { foldersOfServer, type SpecialFolders } from '../folders/specialFolders';
import { SpecialFoldersEditor } from '../folders/SpecialFoldersEditor';
import { FOLDERS, FOLDERS_HINT } from '../folders/texts';
import { MailStorageOptions } from '../MailStorageOptions';
import { SettingsPage } from '../SettingsPage';
import { STORAGE, STORAGE_HINT } from '../storageTexts';
import { newAccount } from './newAccount';

/**
 * Places the step icons and labels on the lines given by the theme. The left padding puts the
 * centre of a 24px icon on `railCentre`. The label then starts at `textStart`: (railCentre - 12) +
 * 24 + (textStart - railCentre - 12).
 */
const Steps = styled(Stepper)(({ theme: { look, typography } }) => ({
  '& .MuiStepLabel-root': { padding: `12px 24px 12px ${look.size.railCentre - 12}px` },
  '& .MuiStepLabel-iconContainer': { paddingRight: look.size.textStart - look.size.railCentre - 12 },
  '& .MuiStepLabel-label': { ...typography.subtitle2, display: 'flex', alignItems: 'center', gap: 12 },
  '& .MuiStepIcon-root': {
    color: look.icon.quiet,
    '&.Mui-active, &.Mui-completed': { color: look.icon.hover },
  },
  '& .MuiStep-root + .MuiStep-root': { borderTop: `1px solid ${look.line.soft}` },
  '& .MuiStepContent-root': { margin: 0, padding: 0, border: 0 },
}));

/**
 * Connection values that are entered and checked only in the second step.
 */
const IN_SECOND_STEP: readonly (keyof ConnectionValues)[] = ['name', 'syncPeriod'];
/**
 * Derived from the keys of `valuesOf()`, so a value added there is checked in the first step
 * unless it is listed above.
 */
const IN_FIRST_STEP = (Object.keys(valuesOf()) as (keyof ConnectionValues)[]).filter(
  (name) => !IN_SECOND_STEP.includes(name),
);

/** Wizard for a new mail account. The first step tests the connection, the second one has the other settings. */
export function MailAccountWizard() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const accounts = useAppSelector(({ mailAccounts }) => mailAccounts.mailAccounts);
  const { values, errors, setErrors, change, leaveField, check } = useConnectionForm(valuesOf());
  // Names of the fields that the user has filled in. Values that come from `serversFor` are not
  // added, so a later change of address may still replace them.
  const [typed, setTyped] = useState<ReadonlySet<string>>(new Set());
  useUnsavedChanges(typed.size > 0);
  // Selects the open step, and with it the fields to check and the save function.
  const [isSecondStep, setIsSecondStep] = useState(false);
  const [failure, setFailure] = useState<ConnectionFailure>();
  // Replaced after each successful connection test, so folder choices are lost if the user goes
  // back and connects again.
  const [folders, setFolders] = useState<SpecialFolders>({});
  const [canCreate, setCanCreate] = useState(false);
  // Names of folders that the server did not create in the last attempt. `checkStep` empties the
  // list before the next one.
  const [refused, setRefused] = useState<readonly string[]>([]);
  const [eraseMailFromServer, setEraseMailFromServer] = useState(false);
  const [hideReports, setHideReports] = useState(false);

  /** Changes the form. For a new address or protocol, also fills in its servers, except in fields that the user has filled in. */
  const edit = (changes: Partial<ConnectionValues>): void => {
    const own = new Set(typed);
    for (const [name, value] of Object.entries(changes)) {
      // An emptied field no longer counts as the user's own: after `{ mail: '' }`, `mail` leaves
      // the set.
      if (value) own.add(name);
      else own.delete(name);
    }
    setTyped(own);
    // Looks at which fields are changed, not at their values, so emptying the address counts too.
    const isElsewhere = 'mail' in changes || 'protocol' in changes;
    // Uses `own`, because `typed` keeps its old contents until the next render. The servers are
    // spread last and would win over `changes`. Spreading `false` adds nothing.
    change({ ...changes, ...(isElsewhere && serversFor({ ...values, ...changes }, own)) });
  };

  // Save function of the first step. The second step opens only if the test succeeds.
  async function connect(checked: ConnectionValues): Promise<void> {
    const answer = await dispatch(testConnection(route, paramsOf(checked)));
    // Only a failure has `side`. Any other answer describes the server's folders and abilities.
    if ('side' in answer) {
      setFailure(answer);
      return;
    }
    setFolders(foldersOfServer(answer));
    setCanCreate(answer.capabilityCreateSpecialUse);
    setIsSecondStep(true);
  }

  // Save function of the second step. The account is added only after the server has answered for
  // all missing folders without a refusal.
  async function add(checked: ConnectionValues): Promise<void> {
    const connection = paramsOf(checked);
    // Folders to create on the server: those that are required but not enabled there. One that is
    // already enabled, or has another location, is passed over.
    const missing = Object.entries(folders).filter(
      ([, { required, enabled, location }]) => required && !enabled && location === 'server',
    );
    // Local copies, because the state setters below do not change `folders` and `canCreate` during
    // this call, and the account needs the new values.
    let mailFolders = folders;
    let capabilityCreateSpecialUse = canCreate;
    if (missing.length > 0) {
      const wanted = { ...connection, mailFolders: Object.fromEntries(missing) };
      const answer = await dispatch(createServerFolders(route, wanted));
      if (!answer) return;
      // The answer wins for the folders it contains. The others keep the user's settings.
      mailFolders = { ...folders, ...answer.defaultFolders };
      capabilityCreateSpecialUse = answer.capabilityCreateSpecialUse;
      // Stored even if some folders were refused. Those come back with `required` false, so the
      // next attempt no longer asks for them and can add the account without them.
      setFolders(mailFolders);
      setCanCreate(capabilityCreateSpecialUse);
      if (!answer.status) {
        const failed = Object.values(answer.defaultFolders).filter(({ required }) => !required);
        setRefused(failed.map(({ name }) => name));
        return;
      }
    }
    const account = { ...connection, mailFolders, capabilityCreateSpecialUse };
    await dispatch(addAccount(route, newAccount({ connection: account, eraseMailFromServer, hideReports })));
  }

  // Returns the checked values for the save function, or undefined if the step has an error.
  // Messages of the previous attempt are removed first.
  function checkStep(): ConnectionValues | undefined {
    setFailure(undefined);
    setRefused([]);
    // Checked in both steps, because another wizard may have added the account since the first step.
    const mail = values.mail.trim().toLowerCase();
    if (accounts.some((one) => one.mailAccountConnectionParams.mail.toLowerCase() === mail)) {
      setErrors({ mail: 'данная почта уже используется' });
      // The address field is in the first step, so its error would be hidden while the second one
      // is open.
      setIsSecondStep(false);
      return undefined;
    }
    // Each step checks just its own fields, so that an error never refers to a field of the other
    // step.
    return check(isSecondStep ? IN_SECOND_STEP : IN_FIRST_STEP);
  }

  const { isSaving, form, button } = useSavedForm({ check: checkStep, save: isSecondStep ? add : connect });

  // Passes `edit` instead of `change`, or else typed fields would not be recorded and servers not
  // filled in.
  const fields = { values, errors, change: edit };
  return (
    <>
      <SettingsPage {...form} onBlur={leaveField}>
        <Steps orientation="vertical" activeStep={isSecondStep ? 1 : 0} connector={null}>
          <Step>
            <StepLabel>
              Почтовый аккаунт
              {isSecondStep && <Chip size="small" label={values.mail} />}
            </StepLabel>
            <StepContent>
              <MailAccountForm {...fields} failure={failure} />
            </StepContent>
          </Step>
          <Step>
            <StepLabel>Дополнительно</StepLabel>
            <StepContent>
              <FormSection title="Аккаунт">
                <Fields>
                  <NameAndPeriod {...fields} isNext />
                </Fields>
              </FormSection>
              <FormSection title={STORAGE} hint={STORAGE_HINT}>
                <MailStorageOptions
                  isErased={eraseMailFromServer}
                  choices={{
                    erase: 'Удалять оригиналы писем с почтового сервера',
                    keep: 'Не удалять оригиналы писем с почтового сервера',
                  }}
                  onChange={setEraseMailFromServer}
                />
              </FormSection>
              {refused.length > 0 && <FormNote text={refusedFolders(refused)} />}
              <FormSection title={FOLDERS} hint={FOLDERS_HINT}>
                <SpecialFoldersEditor folders={folders} canCreate={canCreate} onChange={setFolders} />
                <ReportsTick isOn={hideReports} onChange={setHideReports} />
              </FormSection>
            </StepContent>
          </Step>
        </Steps>
      </SettingsPage>
      {isSaving && <LoadingOverlay disableBackground />}
      <DialogButtonRow
        cancelTitle="Назад"
        cancelAction={isSecondStep ? () => setIsSecondStep(false) : undefined}
        acceptTitle={isSecondStep ? 'Добавить' : 'Далее'}
        {...button}
      />
    </>
  );
}
