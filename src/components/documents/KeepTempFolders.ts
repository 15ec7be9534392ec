import { useEffect } from 'react';
import { shallowEqual } from 'react-redux';
import { selectTempFolders } from '../../store/documents/keepTempFolders';
import { requestMain } from '../../store/requests/requestMain';
import { useAppSelector } from '../../store/state';

/** Tells the main process which folders of closed tabs have to stay, since another tab lists a file of them. Shows nothing. */
export function KeepTempFolders(): null {
  const folders = useAppSelector(selectTempFolders, shallowEqual);
  useEffect(() => {
    requestMain('keepTempFolders', folders).catch((error: unknown) => console.error(error));
  }, [folders]);
  return null;
}
