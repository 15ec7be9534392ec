/*
 * Shows a drawer in which the user picks the template for the request on the current tab, adds
 * templates from outside or deletes added ones. The list comes from the store and is common to all
 * tabs, while the choice is stored under the key of the tab. Picking an entry writes it to the
 * store and closes the drawer; deleting first goes through a confirmation, for which the panel
 * remembers the template in question.
 */
import ButtonBase from '@mui/material/ButtonBase';
import { styled } from '@mui/material/styles';
import { CirclePlus, FileText, FileUser, type LucideIcon, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { requestsActions } from '../../../store/certificates/request/requestsSlice';
import { addUserTemplates, removeUserTemplate } from '../../../store/certificates/request/templates';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { CertificateRequestTemplate } from '../../../types/certificates';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { ConfirmDialog } from '../../common/dialogs/ConfirmDialog';
import { EllipsisText } from '../../common/text/EllipsisText';
import { useLastDefined } from '../../common/dialogs/useLastDefined';
import { TopBarDrawer } from '../../shell/topBar/TopBarDrawer';
import { useTabKey, useTabRoute } from '../../shell/tabPlace';

/**
 * The right padding is the distance of the rail centre less half a button, so the middle of the
 * delete button lies exactly on that centre line. The focus outline is drawn inside, because the
 * button fills the whole row and an outer outline could be cut off by the scrolling list.
 */
const Entry = styled('li')(({ theme: { look, typography } }) => ({
  display: 'flex',
  alignItems: 'center',
  height: 56,
  paddingRight: look.size.rightRailCentre - look.size.iconButton / 2,
  '&:hover': { backgroundColor: look.row.hover },
  '&.selected': { backgroundColor: look.row.selected },
  '& > .choose': {
    ...typography.body2,
    flex: 1,
    minWidth: 0,
    height: '100%',
    gap: 16,
    padding: `0 8px 0 ${look.size.panelPadding}px`,
    justifyContent: 'flex-start',
    textAlign: 'left',
    '&.Mui-focusVisible': { outlineOffset: look.focus.offsetInside },
  },
  '& .choose > svg': { flexShrink: 0, color: look.icon.rest },
}));

/**
 * One row of the list, used for templates as well as for the command that adds them.
 */
interface RequestTemplateEntryProps {
  readonly icon: LucideIcon;
  readonly name: string;
  /**
   * Left out for the row that adds templates, which therefore has neither the highlight nor
   * aria-current.
   */
  readonly isSelected?: boolean;
  readonly choose: () => void;
  /**
   * Extra controls at the end of the row, here the delete button.
   */
  readonly children?: ReactNode;
}

/**
 * The children stand beside the main button and not inside it: buttons must not be nested, and a
 * click on delete would otherwise bubble up and choose the template as well.
 */
const RequestTemplateEntry = ({
  icon: Icon,
  name,
  isSelected,
  choose,
  children,
}: RequestTemplateEntryProps) => (
  <Entry className={isSelected ? 'selected' : undefined}>
    <ButtonBase className="choose" aria-current={isSelected} onClick={choose}>
      <Icon />
      <span style={{ minWidth: 0 }}>
        <EllipsisText>{name}</EllipsisText>
      </span>
    </ButtonBase>
    {children}
  </Entry>
);

/**
 * Uses || instead of ??, so an empty name gets the substitute text too, as does a missing
 * template.
 */
const nameOf = (template: CertificateRequestTemplate | undefined): string =>
  template?.FriendlyName || 'Без названия';

/**
 * The parent owns the open state, so the panel can only ask to be closed.
 */
interface RequestTemplatePanelProps {
  readonly isOpen: boolean;
  readonly close: () => void;
}

/** Panel for choosing a request template: a built-in one or one that the user has added. */
export function RequestTemplatePanel({ isOpen, close }: RequestTemplatePanelProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  // Key of the choice in the store. Two tabs with requests can therefore have different templates.
  const index = useTabKey();
  const templates = useAppSelector(
    ({ certificateRequest }) => certificateRequest.certificateRequestTemplates,
  );
  // The same entry that the request page reads, so the form behind the drawer follows a new choice
  // at once.
  const chosen = useAppSelector(
    ({ certificateRequest }) => certificateRequest.selectedCertReqTemplate[index],
  );
  // Both the target of the deletion and the switch for the confirmation, which is open while this
  // is set. It can hold only templates without DefaultTemplate, since built-in ones get no delete
  // button.
  const [removed, setRemoved] = useState<CertificateRequestTemplate>();
  // Cancelling clears `removed` at once. The last template is kept for the message, so its name
  // does not turn into the substitute text while the dialog is closing.
  const shown = useLastDefined(removed);
  return (
    <TopBarDrawer isOpen={isOpen} close={close} title="Выберите шаблон" width={400}>
      <ul style={{ listStyle: 'none', flex: 1, minHeight: 0, overflowY: 'auto', margin: 0, padding: 0 }}>
        <RequestTemplateEntry
          icon={CirclePlus}
          name="Загрузить шаблон"
          choose={() => void dispatch(addUserTemplates(route))}
        />
        {templates.map((template, place) => (
          <RequestTemplateEntry
            key={place}
            icon={template.DefaultTemplate ? FileText : FileUser}
            name={nameOf(template)}
            isSelected={template === chosen}
            choose={() => {
              // Stores the very object from the list. The highlight compares by reference, so a
              // copy with equal content would not be marked as selected.
              dispatch(requestsActions.changeSelectedCertReqTemplate({ index, CRTemplate: template }));
              close();
            }}
          >
            {!template.DefaultTemplate && (
              <AppIconButton title="Удалить" icon={<Trash2 />} clickAction={() => setRemoved(template)} />
            )}
          </RequestTemplateEntry>
        ))}
      </ul>
      <ConfirmDialog
        showDialog={removed !== undefined}
        closeDialog={() => setRemoved(undefined)}
        title="Удаление шаблона"
        messages={[`Вы действительно хотите удалить шаблон запроса на сертификат «${nameOf(shown)}»?`]}
        successText="Удалить"
        successAction={() => void dispatch(removeUserTemplate(route, removed!.UID!))}
        failureText="Отмена"
        failureAction={() => {}}
      />
    </TopBarDrawer>
  );
}
