/*
 * Renders one row for each special folder, with a tick for using it and a list for its place. It
 * holds no state: an edit produces a new map for the parent, which passes it back as `folders`.
 */
import MenuItem from '@mui/material/MenuItem';
import Select from '@mui/material/Select';
import { styled } from '@mui/material/styles';
import { translateFolderNameToRu } from '../../../shared/mail/mailFolders';
import type { SpecialFolderInfo } from '../../../types/mailFolder';
import { TickLine } from '../../common/fields/TickLine';
import type { SpecialFolders } from './specialFolders';

const Lines = styled('div')({
  display: 'grid',
  gridTemplateColumns: 'minmax(0, 272px) minmax(0, 232px)',
  alignItems: 'center',
  gap: '4px 16px',
  padding: '2px 0',
});

const PLACES = { server: 'Локально и на сервере', local: 'Только локально' } as const;

interface SpecialFoldersEditorProps {
  readonly folders: SpecialFolders;
  /** Whether the server can create special folders (CREATE-SPECIAL-USE in RFC 6154). */
  readonly canCreate: boolean;
  /**
   * Set for an account that is already stored. Then only folders in place on the server have a
   * locked tick; otherwise each enabled folder has.
   */
  readonly isStored?: boolean;
  readonly onChange: (folders: SpecialFolders) => void;
}

/** Form for choosing the special folders of an account, and whether they exist on the server, too. */
export function SpecialFoldersEditor({ folders, canCreate, isStored, onChange }: SpecialFoldersEditorProps) {
  // Copies the map and the one folder, so the caller's objects stay as they were and can still be
  // compared with the edited ones. The key keeps its position, so rows do not jump.
  const change = (key: string, changes: Partial<SpecialFolderInfo>): void =>
    onChange({ ...folders, [key]: { ...folders[key]!, ...changes, changed: true } });
  return (
    <Lines>
      {Object.entries(folders).map(([key, { name, required, enabled, changed, location }]) => {
        const shownName = translateFolderNameToRu(name);
        // An edited folder does not count as being on the server yet. Without the test of
        // `changed`, an enabled local folder would lock as soon as the user chose the server, and
        // the choice could not be taken back.
        const isOnServer = enabled && location === 'server' && !changed;
        return (
          <div key={key} style={{ display: 'contents' }}>
            <TickLine
              label={shownName}
              checked={required}
              disabled={isStored ? isOnServer : enabled}
              onChange={() => change(key, { required: !required })}
            />
            <Select
              value={location === 'server' ? 'server' : 'local'}
              disabled={!canCreate || isOnServer || !required}
              slotProps={{ input: { 'aria-label': `${shownName}: место` } }}
              onChange={({ target }) => change(key, { location: target.value })}
            >
              {Object.entries(PLACES).map(([place, text]) => (
                <MenuItem key={place} value={place}>
                  {text}
                </MenuItem>
              ))}
            </Select>
          </div>
        );
      })}
    </Lines>
  );
}
