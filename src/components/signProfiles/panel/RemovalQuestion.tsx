/*
 * Asks for confirmation before a profile or an allowed web service is deleted, and dispatches the
 * matching removal. The caller opens the question by passing what to delete, and closes it by
 * passing undefined.
 */
import { removeProfile } from '../../../store/signProfiles/signProfileRequests';
import { useAppDispatch } from '../../../store/state';
import { nameOfService, removeTrustedService } from '../../../store/webApi/allowedServices';
import type { TrustedServiceRecord } from '../../../types/trustedService';
import { ConfirmDialog } from '../../common/dialogs/ConfirmDialog';
import { useLastDefined } from '../../common/dialogs/useLastDefined';
import { useTabRoute } from '../../shell/tabPlace';

/** The profile or allowed web service to delete. */
export type Removed =
  { readonly id: string; readonly name: string } | { readonly service: TrustedServiceRecord };

interface RemovalQuestionProps {
  /** The dialog is open while this is defined. */
  readonly removed: Removed | undefined;
  readonly close: () => void;
}

export function RemovalQuestion({ removed, close }: RemovalQuestionProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  // Whether the dialog is open depends on `removed`, but its texts and the deletion use `shown`.
  // The texts therefore do not depend on `removed` still being set while the dialog goes away.
  const shown = useLastDefined(removed);
  // The two kinds have no common tag, so the presence of the `service` key tells them apart.
  // Removing a profile also needs the route, while a service is passed on as its whole record.
  const service = shown && 'service' in shown ? shown.service : undefined;
  return (
    <ConfirmDialog
      showDialog={removed !== undefined}
      closeDialog={close}
      title={service ? 'Удаление сервиса' : 'Удаление профиля'}
      messages={
        shown &&
        ('service' in shown
          ? [
              `Удалить сервис «${nameOfService(shown.service.name)}»?`,
              'При следующем обращении он снова запросит разрешение.',
            ]
          : [`Удалить профиль «${shown.name}»?`])
      }
      successText="Удалить"
      successAction={() =>
        void (
          shown &&
          dispatch('service' in shown ? removeTrustedService(shown.service) : removeProfile(route, shown.id))
        )
      }
      failureText="Отмена"
      failureAction={close}
    />
  );
}
