/*
 * Lets the user pick, hide and remove the logo. The stamp stores the path and not the picture, so
 * `Logo` reads the file again whenever it is mounted or its path changes. An empty or missing path
 * brings back the upload link, and that is how removal works: it writes an empty text.
 */
import FormHelperText from '@mui/material/FormHelperText';
import Link from '@mui/material/Link';
import Switch from '@mui/material/Switch';
import { FileImage } from 'lucide-react';
import { useEffect, useState } from 'react';
import { SECTION } from '../../../constants/sections';
import { baseName } from '../../../shared/files/baseName';
import { requestMain } from '../../../store/requests/requestMain';
import { useAppDispatch } from '../../../store/state';
import { withFailureNotice } from '../../../store/user/withFailureNotice';
import type { ErrorMsg } from '../../../types/errors';
import { EllipsisFileName } from '../../common/text/EllipsisFileName';
import { FieldError } from '../../common/fields/FieldError';
import { InfoHint } from '../../common/fields/InfoHint';
import { readLogo } from '../../printing/readLogo';
import { useStamp } from './useStamp';

const ASKED_FILE = {
  filterParams: { name: 'Выберите файл', extensions: ['jpg', 'jpeg', 'png'] },
  pointer: { service: SECTION.documents, operation: 'Получение пути к файлу' },
};

/** Form for the logo beside the title of the stamp. */
export function StampLogoSettings() {
  const dispatch = useAppDispatch();
  const { fullRoute, stamp, isDisabled, change } = useStamp();
  const { mockupSettings } = stamp;
  const { logotype, isHiddenLogo = false } = mockupSettings ?? {};

  // The steps run inside `withFailureNotice`, which receives the route of the tab together with
  // the work. Order matters: the path is asked for, the file is read, and only then is the stamp
  // changed.
  async function choose(): Promise<void> {
    await dispatch(
      withFailureNotice(fullRoute, async () => {
        const path = await requestMain('getFilePath', ASKED_FILE);
        // No path means there is nothing to load, so the current stamp stays as it is.
        if (!path) return;
        // The result is not used. The read is a test: if it rejects, the next line does not run
        // and the unreadable path never gets into the stamp.
        await readLogo(path);
        // Uses the function form, since the dialog and the read take time and `mockupSettings`
        // from this render may be outdated by then. Spreading `now.mockupSettings` keeps, for
        // example, a border switched on in the meantime.
        change((now) => ({ mockupSettings: { ...now.mockupSettings, logotype: path } }));
      }),
    );
  }

  if (!logotype) {
    return (
      <div style={{ display: 'flex', alignItems: 'center', gap: 8 }}>
        <Link
          component="button"
          type="button"
          variant="body2"
          disabled={isDisabled}
          onClick={() => void choose()}
        >
          Загрузить
        </Link>
        <InfoHint about text="Файл с расширением .jpg, .jpeg, .png. Максимальный размер - 10 МБ." />
      </div>
    );
  }
  return (
    <>
      <Logo
        key={logotype}
        path={logotype}
        remove={() => change({ mockupSettings: { ...mockupSettings, logotype: '' } })}
      />
      <label style={{ display: 'flex', alignItems: 'center', justifyContent: 'space-between' }}>
        Не показывать
        <Switch
          checked={isHiddenLogo}
          onChange={() => change({ mockupSettings: { ...mockupSettings, isHiddenLogo: !isHiddenLogo } })}
        />
      </label>
    </>
  );
}

/** The chosen logo. If its file is deleted, stamps are drawn without it. */
function Logo({ path, remove }: { readonly path: string; readonly remove: () => void }) {
  // Stays undefined while the file is being read and after a failure; the file icon stands in for
  // the picture in both cases. The parent uses the path as key, so another logo starts with both
  // states blank.
  const [picture, setPicture] = useState<string>();
  const [failure, setFailure] = useState<string>();
  useEffect(() => {
    // Set to false on cleanup, so a read that ends after the logo was removed or replaced does not
    // write its result into the state.
    let isShown = true;
    readLogo(path).then(
      (address) => isShown && setPicture(address),
      ([reason]: readonly ErrorMsg[]) => isShown && setFailure(reason?.title),
    );
    return () => {
      isShown = false;
    };
  }, [path]);
  return (
    <div style={{ display: 'flex', alignItems: 'center', gap: 12 }}>
      {picture ? (
        <img src={picture} alt="" style={{ width: 64, height: 48, objectFit: 'contain' }} />
      ) : (
        <FileImage size={24} />
      )}
      <div style={{ flex: 1, minWidth: 0 }}>
        <EllipsisFileName name={baseName(path)} />
        {failure && (
          <FormHelperText error>
            <FieldError text={failure} />
          </FormHelperText>
        )}
      </div>
      <Link component="button" type="button" variant="body2" onClick={remove}>
        Удалить
      </Link>
    </div>
  );
}
