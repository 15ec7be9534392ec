/*
 * Shows which operations a profile performs and where its results go, read-only apart from a link
 * to the folder. Ticks come straight from the profile, and the link sends a request through the
 * store.
 */
import { requestMain } from '../../../store/requests/requestMain';
import { useAppDispatch } from '../../../store/state';
import { withFailureNotice } from '../../../store/user/withFailureNotice';
import type { SignProfile } from '../../../types/signProfile';
import { FileName } from '../../common/text/FileName';
import { InfoHint } from '../../common/fields/InfoHint';
import { LinkButton } from '../../common/actions/LinkButton';
import { PanelSection } from '../../common/panels/PanelSection';
import { TickLine } from '../../common/fields/TickLine';
import { useTabRoute } from '../../shell/tabPlace';

export function ProfileOperationsView({ profile }: { readonly profile: SignProfile }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  // The path is shown whether or not its tick is set, so a profile can show an unticked option
  // next to a path that is still remembered. An empty path counts as not chosen.
  const { selectedPath } = profile;
  // The request is passed as a function, so it starts only when `withFailureNotice` calls it, and
  // the route tells that wrapper which tab is concerned. The promise is dropped on purpose with
  // `void`, since nothing here waits for the folder to open.
  const openFolder = (path: string): void => {
    void dispatch(withFailureNotice(route, () => requestMain('openPath', { path, onlyOpen: true })));
  };
  return (
    <>
      <PanelSection title="Операции">
        {(
          [
            ['Подпись', profile.operationSign],
            ['Архивирование', profile.operationArchiving],
            ['Шифрование', profile.operationEncryption],
          ] as const
        ).map(([label, checked]) => (
          <div key={label}>
            <TickLine {...{ label, checked }} disabled />
          </div>
        ))}
      </PanelSection>
      <PanelSection title="Сохранение результатов">
        <TickLine label="Путь для сохранения" checked={profile.isPathToSave} disabled />
        <div style={{ margin: '0 0 4px 23px' }}>
          {selectedPath ? (
            <LinkButton onClick={() => openFolder(selectedPath)} sx={{ textAlign: 'left' }}>
              <FileName name={selectedPath} />
            </LinkButton>
          ) : (
            'Путь не выбран'
          )}
        </div>
        <div style={{ display: 'flex', alignItems: 'center', gap: 8 }}>
          <TickLine label="Создать копию в Архиве" checked={profile.operationCopy} disabled />
          <InfoHint text="Позволяет создавать копии файлов в папке Архив." />
        </div>
      </PanelSection>
    </>
  );
}
