/*
 * Collects a power of attorney and its signatures in a draft that belongs to the tab's route, and
 * hands the draft over when the user accepts. The draft begins when the form appears and is
 * dropped when it goes away, so cancelling needs no clean-up of its own. Files are read, checked
 * and removed through store actions, while the component keeps only the messages and whether the
 * warning is open. Signatures with a fault do not block acceptance but lead to a question first.
 */
import Button from '@mui/material/Button';
import ButtonBase from '@mui/material/ButtonBase';
import FormHelperText from '@mui/material/FormHelperText';
import Step from '@mui/material/Step';
import StepContent from '@mui/material/StepContent';
import StepLabel from '@mui/material/StepLabel';
import Stepper from '@mui/material/Stepper';
import { styled } from '@mui/material/styles';
import Typography from '@mui/material/Typography';
import { FilePlus, Trash2 } from 'lucide-react';
import { useEffect, useLayoutEffect, useState } from 'react';
import {
  acceptAttorney,
  addAttorneySigns,
  beginAttorneyDraft,
  checkAttorneySigns,
  dropAttorneyDraft,
  faultOfSigns,
  isAwaited,
  readAttorney,
  readAttorneyAgain,
  removeAttorney,
  removeAttorneySign,
  selectAttorneyDraft,
  selectAttorneySignsDraft,
} from '../../../store/documents/powerOfAttorney';
import { operationsOfProfile } from '../../../store/signProfiles/settingsOfProfile';
import { type RootState, useAppDispatch, useAppSelector } from '../../../store/state';
import { routeFamily, tabKey } from '../../../store/user/routes';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { AppTooltip } from '../../common/text/AppTooltip';
import { ConfirmDialog } from '../../common/dialogs/ConfirmDialog';
import { EllipsisFileName } from '../../common/text/EllipsisFileName';
import { DialogButtonRow } from '../../common/dialogs/DialogButtonRow';
import { FieldError } from '../../common/fields/FieldError';
import { FileTypeIcon } from '../../common/icons/FileTypeIcon';
import { PanelBody } from '../../common/layout';
import { printAttorney } from '../../printing/printFileReport';
import { useTabRoute } from '../../shell/tabPlace';
import { ItemLine } from '../ItemLine';
import { AttorneySign } from './AttorneySign';

/**
 * Messages are kept apart by step, so that an action on the signatures can clear its own texts and
 * leave those of the power of attorney in place.
 */
interface Messages {
  readonly attorney?: readonly string[];
  readonly signs?: readonly string[];
}

/** Returns the operations that will use the power of attorney, as part of a question to the user. */
const selectUses = ({ documents, settings }: RootState, route: string): string => {
  // In a tab that edits a profile, the operations come from its draft, which may not be saved yet.
  // Any other tab, or one without a draft, uses the operations set for the route, and none if
  // there are none.
  const profile = settings.settingsProfileDraft[tabKey(route)];
  const { sign, archiving, encrypt } =
    routeFamily(route) === 'signProfileSettings' && profile
      ? operationsOfProfile(profile)
      : (documents.processOperations[route] ?? {});
  const names = [sign && 'подписи', archiving && 'архивировании', encrypt && 'шифровании'];
  // Operations that are off leave false or undefined in the array and are filtered out. Signing
  // and encryption give "подписи и шифровании", and all three give "подписи, архивировании и
  // шифровании". The words are in the case that the question in the dialog needs after "при".
  return new Intl.ListFormat('ru').format(names.filter((name) => typeof name === 'string'));
};

const Steps = styled(Stepper)(({ theme: { look, palette, typography } }) => ({
  '& .MuiStepLabel-label': { ...typography.overline, color: palette.text.secondary },
  '& .MuiStepLabel-root': { padding: '8px 0' },
  '& .MuiStepIcon-root': {
    color: look.icon.quiet,
    '&.Mui-active, &.Mui-completed': { color: look.icon.hover },
  },
  '& .MuiStepContent-root, & .MuiStepConnector-line': { borderColor: look.line.soft },
  '& .MuiStepContent-root': { paddingRight: 0 },
}));

/** Form for a power of attorney and the principal's signatures. The choice applies once "Добавить" is pressed. */
export function AttorneyChoice({ close }: { readonly close: () => void }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const attorney = useAppSelector((state) => selectAttorneyDraft(state, route));
  const signs = useAppSelector((state) => selectAttorneySignsDraft(state, route));
  const [messages, setMessages] = useState<Messages>({});
  const uses = useAppSelector((state) => selectUses(state, route));
  const [isAsked, setIsAsked] = useState(false);

  // A layout effect runs before the browser paints and before the ordinary effect below. The draft
  // is therefore begun before `checkAttorneySigns` is dispatched for it.
  useLayoutEffect(() => {
    dispatch(beginAttorneyDraft(route));
    // Reading may finish after the form has gone or the route has changed. The flag belongs to
    // this run of the effect and keeps late texts from replacing the messages of another one.
    let isShown = true;
    void dispatch(readAttorneyAgain(route)).then((texts) => isShown && setMessages({ attorney: texts }));
    return () => {
      isShown = false;
      // Runs on every way out, after acceptance as well as after cancelling, and also when the
      // route changes.
      dispatch(dropAttorneyDraft(route));
    };
  }, [dispatch, route]);
  const storesChangedAt = useAppSelector(({ certificate }) => certificate.storesChangedAt);
  // The time of the last change is not used in the body. It is a dependency so that the signatures
  // are checked again whenever the certificate stores change, since that can alter the result.
  useEffect(() => {
    void dispatch(checkAttorneySigns(route));
  }, [dispatch, route, storesChangedAt]);

  const accept = (): void => {
    // Must come before `close`: closing can remove the form, and its clean-up drops the draft that
    // is to be accepted.
    dispatch(acceptAttorney(route));
    close();
  };
  const fault = faultOfSigns(signs);
  // The tests go from the first step to the last. A missing file replaces all messages, because
  // the signature step cannot be used without it. With a file but no signature, the texts of the
  // first step are kept and only the second step gets a new one. A fault opens the question, whose
  // confirmation calls the same `accept`.
  const add = (): void => {
    if (!attorney) setMessages({ attorney: ['Выберите файл доверенности'] });
    else if (signs.length === 0) setMessages({ ...messages, signs: ['Выберите файл подписи'] });
    else if (fault) setIsAsked(true);
    else accept();
  };

  // Steps count from 0, so the value 2 lies past the last one and marks both as completed, while a
  // file without signatures gives 1. The button for accepting is disabled while any signature
  // lacks its properties or is still awaited, so `add` does not judge unfinished checks. An empty
  // list does not disable it, which lets `add` explain what is missing.
  return (
    <>
      <PanelBody>
        <Steps orientation="vertical" activeStep={signs.length > 0 ? 2 : attorney ? 1 : 0}>
          <Step expanded>
            <StepLabel>Файл доверенности</StepLabel>
            <StepContent>
              {attorney ? (
                <ItemLine>
                  <AppTooltip title="Распечатать">
                    <ButtonBase
                      disabled={!attorney.xmlObject}
                      sx={{
                        typography: 'body2',
                        flex: 1,
                        minWidth: 0,
                        justifyContent: 'flex-start',
                        gap: 1.5,
                      }}
                      onClick={() => void dispatch(printAttorney(route, attorney, signs))}
                    >
                      <FileTypeIcon isMCHD />
                      <EllipsisFileName name={attorney.fileInfo.name} />
                    </ButtonBase>
                  </AppTooltip>
                  <AppIconButton
                    title="Удалить доверенность"
                    icon={<Trash2 />}
                    clickAction={() => {
                      // Clears the messages of both steps, as those about signatures refer to the
                      // file that is being removed.
                      setMessages({});
                      dispatch(removeAttorney(route));
                    }}
                  />
                </ItemLine>
              ) : (
                <AddFile
                  text="Добавить доверенность"
                  note="Файл в формате .xml"
                  add={() =>
                    void dispatch(readAttorney(route)).then((texts) => setMessages({ attorney: texts }))
                  }
                />
              )}
              <Remarks texts={messages.attorney} />
            </StepContent>
          </Step>
          <Step expanded>
            <StepLabel>Файл подписи доверителя</StepLabel>
            <StepContent>
              {signs.map((sign) => (
                <AttorneySign key={sign.id} sign={sign}>
                  <AppIconButton
                    title="Удалить подпись"
                    icon={<Trash2 />}
                    clickAction={() => {
                      setMessages({ ...messages, signs: [] });
                      // The signature is removed by its path, although the list uses its id as the
                      // React key.
                      dispatch(removeAttorneySign(route, sign.path));
                    }}
                  />
                </AttorneySign>
              ))}
              <AddFile
                text={signs.length > 0 ? 'Добавить подпись' : 'Добавить файл подписи'}
                note={signs.length > 0 ? undefined : 'Файл в формате .sig .sign .sgn .bin .p7s'}
                disabled={!attorney}
                add={() => {
                  // Removes the reminder to choose a signature before the files are asked for.
                  // Unlike reading the power of attorney, the result is not turned into messages
                  // here.
                  setMessages({ ...messages, signs: [] });
                  void dispatch(addAttorneySigns(route));
                }}
              />
              <Remarks texts={signs.length > 0 ? [] : messages.signs} />
            </StepContent>
          </Step>
        </Steps>
      </PanelBody>
      <DialogButtonRow
        cancelAction={close}
        cancelTitle="Отмена"
        acceptAction={add}
        acceptTitle="Добавить"
        disabled={signs.some((sign) => !sign.signProps || isAwaited(sign))}
      />
      <ConfirmDialog
        showDialog={isAsked}
        closeDialog={() => setIsAsked(false)}
        title="Предупреждение"
        messages={[fault, `Использовать доверенность при ${uses} файлов?`]}
        successText="Использовать"
        successAction={accept}
        failureText="Отмена"
        failureAction={() => setIsAsked(false)}
      />
    </>
  );
}

interface AddFileProps {
  readonly text: string;
  readonly note?: string;
  readonly disabled?: boolean;
  readonly add: () => void;
}

const AddFile = ({ text, note, disabled, add }: AddFileProps) => (
  <div style={{ display: 'flex', alignItems: 'center', gap: 16, margin: '8px 0' }}>
    <Button variant="outlined" startIcon={<FilePlus size={18} />} disabled={disabled} onClick={add}>
      {text}
    </Button>
    <Typography variant="caption" color="textSecondary">
      {note}
    </Typography>
  </div>
);

/**
 * The container is rendered even without texts, so the alert region already exists when a message
 * arrives and screen readers can announce the change. Positions serve as keys because two texts
 * may be the same.
 */
const Remarks = ({ texts = [] }: { readonly texts?: readonly string[] }) => (
  <FormHelperText error component="div" role="alert">
    {texts.map((text, place) => (
      <FieldError key={place} text={text} />
    ))}
  </FormHelperText>
);
