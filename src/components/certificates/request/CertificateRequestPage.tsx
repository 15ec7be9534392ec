/*
 * Shows the form in which the user fills in a certificate request and submits it. The chosen
 * template comes from the store under the key of the tab, while everything typed is kept in local
 * state as entries that override the template. On each render these entries and the template are
 * turned into owner fields, key parameters and a list of faulty fields. Submitting first checks
 * the owner fields and then dispatches the request; a failed check or a taken container name leads
 * the user to the page with the problem.
 */
import Link from '@mui/material/Link';
import { styled, useTheme } from '@mui/material/styles';
import { ChevronDown, CircleAlert } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { uuidv4 } from '../../../shared/uuidv4';
import { submitRequest } from '../../../store/certificates/request/requestTabs';
import { requestMain } from '../../../store/requests/requestMain';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { withFailureNotice } from '../../../store/user/withFailureNotice';
import { userActions } from '../../../store/user/userSlice';
import type { CertificateRequestTemplate } from '../../../types/certificates';
import { DialogButtonRow } from '../../common/dialogs/DialogButtonRow';
import { PageTabs } from '../../common/panels/PageTabs';
import { TabPanel } from '../../common/panels/TabPanel';
import { TickLine } from '../../common/fields/TickLine';
import { useSavedForm } from '../../common/fields/useSavedForm';
import { useTabKey, useTabRoute } from '../../shell/tabPlace';
import { useUnsavedChanges } from '../../shell/useUnsavedChanges';
import { KeyParametersForm } from './KeyParametersForm';
import { OwnerFieldsForm } from './OwnerFieldsForm';
import { ownerData } from './ownerData';
import { keyForm, ownerError, ownerFields, requestParams, type Typed, withSelfSigned } from './requestForm';
import { RequestTemplatePanel } from './RequestTemplatePanel';

/**
 * The container is named `form` because the column queries of RequestGrid refer to that name. The
 * grid thus follows the width of this form and not that of the window; without the name it would
 * stay at one column.
 */
const Page = styled('form')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  flex: 1,
  minHeight: 0,
  overflowY: 'auto',
  containerType: 'inline-size',
  containerName: 'form',
  borderTop: `1px solid ${look.line.soft}`,
  backgroundColor: palette.background.paper,
  '& > .line': {
    display: 'flex',
    alignItems: 'center',
    gap: 16,
    height: look.size.formRow,
    padding: `0 24px 0 ${look.size.textStart}px`,
    borderBottom: `1px solid ${look.line.soft}`,
  },
  '& .caption': { flexShrink: 0, width: 176, color: palette.text.secondary },
  '& .value': { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  '& .rest': { marginLeft: 'auto', flexShrink: 0 },
}));

/**
 * Position of each page in the titles and icons given to PageTabs, so the order there must match
 * these numbers.
 */
const OWNER_PAGE = 0;
const KEY_PAGE = 1;

/**
 * A row above the tabs: a caption, a clickable value, and optional content after it.
 */
interface LineProps {
  readonly caption: string;
  readonly value: string;
  /** Opens a panel with choices instead of a file dialog. */
  readonly isChoice?: boolean;
  readonly onClick: () => void;
  readonly children?: ReactNode;
}

/**
 * The link is a button with type="button", because a button without a type would submit the
 * surrounding form. Its label joins caption and value, so that a screen reader says what the value
 * belongs to.
 */
const Line = ({ caption, value, isChoice, onClick, children }: LineProps) => (
  <div className="line">
    <span className="caption">{caption}</span>
    <Link
      component="button"
      type="button"
      variant="body2"
      sx={isChoice ? { color: 'text.primary' } : undefined}
      className="value"
      aria-label={`${caption} ${value}`}
      onClick={onClick}
    >
      {value}
    </Link>
    {isChoice && <ChevronDown size={16} strokeWidth={2} style={{ marginLeft: -8 }} aria-hidden />}
    {children}
  </div>
);

/** Form for a certificate request to a CA, or for a self-signed certificate. */
export function CertificateRequestPage() {
  const index = useTabKey();
  const template = useAppSelector(
    ({ certificateRequest }) => certificateRequest.selectedCertReqTemplate[index],
  );
  // Renders nothing as long as no template is chosen for this tab, so RequestOf can rely on having
  // one.
  return template && <RequestOf template={template} />;
}

/**
 * Switching the template does not remount this component, so what the user has typed survives the
 * switch and is applied to the fields of the new template.
 */
function RequestOf({ template }: { readonly template: CertificateRequestTemplate }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const provider = useAppSelector(({ user }) => user.aboutInfo.providerInfo);
  const { look } = useTheme();
  // Shared by the tab row and both panels, which links them to each other.
  const row = useId();
  const [page, setPage] = useState(OWNER_PAGE);
  const [isChoosing, setIsChoosing] = useState(false);
  // Undefined until a folder is chosen, and handed over as such when the form is submitted.
  const [folder, setFolder] = useState<string>();
  const [dataFile, setDataFile] = useState<string>();
  const [isSelfSigned, setIsSelfSigned] = useState(false);
  // Holds only fields that were edited or loaded from a file. The mere presence of a name counts
  // as edited, even if its value is empty.
  const [owner, setOwner] = useState<Typed<string>>({});
  /**
   * The template with which the user has tried to submit a form with errors. As long as it is chosen, all fields show their
   * errors.
   */
  const [refused, setRefused] = useState<CertificateRequestTemplate>();
  // The initialiser is a function, so the random container name is made once and not on each
  // render.
  const [keyParams, setKeyParams] = useState<Typed>(() => ({ containerName: uuidv4() }));
  // The name that was refused, not a flag: the error disappears as soon as the user changes the
  // name, and returns if the same name is typed again.
  const [takenName, setTakenName] = useState<string>();
  // `keyParams` has a container name from the beginning, so one entry is no change.
  useUnsavedChanges(Object.keys(owner).length > 0 || Object.keys(keyParams).length > 1);
  const key = keyForm(template, keyParams, provider);
  const named = ownerFields(template);
  // Computed for all fields, whether or not their errors are shown yet, since submitting depends
  // on it.
  const faulty = named.filter((field) => ownerError(owner, field));
  /** Errors are shown only in fields that the user has edited, or in all fields after an attempt to submit. */
  const isChecked = (name: string): boolean => refused === template || name in owner;

  // Merges into the latest state, so loading a file replaces the fields it contains and leaves the
  // others as typed.
  const fillIn = (values: Typed<string>): void => setOwner((before) => ({ ...before, ...values }));

  async function chooseFolder(): Promise<void> {
    const chosen = await requestMain('showOpenDialogSelectPath');
    // If the dialog gives no path, the folder chosen before stays.
    if (chosen) setFolder(chosen);
  }

  async function loadData(): Promise<void> {
    const file = await requestMain('openDialogForXmlFile');
    if (!file) return;
    // Set before the error is thrown, so the form shows which file was picked even when it cannot
    // be used.
    setDataFile(file.path);
    // Leaves before the owner data is read, so a file with an error changes no field. The error
    // goes to withFailureNotice, which runs this function.
    if (file.errorMsg) throw [file.errorMsg];
    fillIn(ownerData(file.templateJsonData.person));
  }

  // `check` yields the parameters for `save`, or undefined when the form must not be sent. Its
  // result spreads over the form element and the button row, so both lead to the same submission.
  const { form, button } = useSavedForm({
    check: () => {
      if (faulty.length === 0)
        return { ...requestParams(template, owner, key), selfSigned: isSelfSigned, CRSavePath: folder };
      // Compared by identity with the current template. After switching to another template,
      // untouched fields therefore stop showing errors until the next attempt.
      setRefused(template);
      setPage(OWNER_PAGE);
      return undefined;
    },
    save: async (params) => {
      // Only a taken container name is dealt with here, since the form has to stay open for a new
      // name.
      if ((await dispatch(submitRequest(route, params))) !== 'taken') return;
      setTakenName(key.containerName);
      setPage(KEY_PAGE);
    },
  });

  // Marks the owner tab while the user is on the key page and a visible error lies behind. For
  // example, an edited field with a wrong value gives the mark, but a required field that was left
  // untouched does not before an attempt to submit.
  const hasHiddenFault = page === KEY_PAGE && faulty.some(({ name }) => isChecked(name));
  return (
    <>
      <Page {...form}>
        <Line
          caption="Сохранить в:"
          value={folder ?? 'Папка не указана'}
          onClick={() => void dispatch(withFailureNotice(route, chooseFolder))}
        >
          <span className="rest">
            <TickLine
              label="Создать самоподписанный сертификат"
              checked={isSelfSigned}
              onChange={() => {
                setIsSelfSigned(!isSelfSigned);
                // The key parameters are adjusted together with the tick, using the same new
                // value, so the two cannot disagree.
                setKeyParams((before) => withSelfSigned(before, !isSelfSigned));
              }}
            />
          </span>
        </Line>
        <Line
          caption="Шаблон сертификата:"
          value={template.FriendlyName || 'Без названия'}
          isChoice
          onClick={() => setIsChoosing(true)}
        />
        <Line
          caption="Загрузить данные из XML:"
          value={dataFile ?? 'Файл не указан'}
          onClick={() => void dispatch(withFailureNotice(route, loadData))}
        />
        <PageTabs
          {...{ row }}
          titles={['Сведения о владельце', 'Параметры ключа']}
          icons={[
            hasHiddenFault ? (
              <CircleAlert key="fault" size={16} strokeWidth={2} color={look.status.bad.text} />
            ) : undefined,
          ]}
          value={page}
          onChange={setPage}
          isOfScreen
        />
        <TabPanel {...{ row }} index={OWNER_PAGE} value={page} isKept>
          <OwnerFieldsForm
            fields={named}
            owner={owner}
            isChecked={isChecked}
            onChange={(name, value) => fillIn({ [name]: value })}
          />
        </TabPanel>
        <TabPanel {...{ row }} index={KEY_PAGE} value={page} isKept>
          <KeyParametersForm
            form={key}
            isContainerTaken={key.containerName === takenName}
            onChange={(name, value) => setKeyParams((before) => ({ ...before, [name]: value }))}
          />
        </TabPanel>
      </Page>
      <DialogButtonRow cancelAction={() => dispatch(userActions.closeTab(route))} {...button} />
      <RequestTemplatePanel isOpen={isChoosing} close={() => setIsChoosing(false)} />
    </>
  );
}
