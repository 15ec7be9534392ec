import { useEffect } from 'react';
import { shallowEqual } from 'react-redux';
import { selectTempFolders } from '../../store/documents/keepTempFolders';
import { requestMain } from '../../store/requests/requestMain';
import { useAppSelector } from '../../store/state';

/** Tells the main process which temp folders must stay after their tabs are closed, because their files are still in use. */
export function KeepTempFolders(): null {
  const folders = useAppSelector(selectTempFolders, shallowEqual);
  useEffect(() => {
    requestMain('keepTempFolders', folders).catch((error: unknown) => console.error(error));
  }, [folders]);
  return null;
}
