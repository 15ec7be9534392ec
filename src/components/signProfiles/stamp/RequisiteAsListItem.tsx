/*
 * Shows one line of the stamp with its title, its value and, when the line is free, the controls
 * to move, hide and edit it. The stored data stays with the parent: handlers report a partial
 * change, a step or a drag, and the new state returns through props. Only whether the editor is
 * open is kept here.
 */
import FormControlLabel from '@mui/material/FormControlLabel';
import OutlinedInput from '@mui/material/OutlinedInput';
import { styled } from '@mui/material/styles';
import Switch from '@mui/material/Switch';
import { Pencil, X } from 'lucide-react';
import { useState } from 'react';
import { getPdfCertRequisiteValueByDataKey } from '../../../shared/certificates/certificateNames';
import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';
import type { StampRequisite } from '../../../types/pdfStamp';
import type { PkiItem } from '../../../types/pkiItem';
import { AppCheckbox } from '../../common/fields/AppCheckbox';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { EllipsisText } from '../../common/text/EllipsisText';
import { DragGrip } from '../../common/DragGrip';

const Item = styled('li')(({ theme: { look, palette } }) => ({
  borderBottom: `1px solid ${look.line.soft}`,
  backgroundColor: palette.background.paper,
  '& > .line': { display: 'flex', alignItems: 'center', gap: 8, height: look.size.formRow },
  '& .title': { flex: '0 0 124px', color: palette.text.secondary },
  '& .value': { flex: 1 },
  '& > .editor': { padding: '0 0 12px 26px' },
}));

/**
 * Handlers send just the field they change, so the receiver has to merge the change into the
 * requisite instead of replacing it.
 */
type RequisiteChange = Pick<StampRequisite, 'isEnabled' | 'isUsedEditedValue' | 'editedValue'>;

interface RequisiteAsListItemProps {
  readonly requisite: StampRequisite;
  readonly certificate?: PkiItem;
  /** The line can be moved, hidden and edited. */
  readonly isFree: boolean;
  /** This is the only line left on the stamp, so it cannot be hidden. */
  readonly isLastEnabled: boolean;
  readonly onChange: (changes: RequisiteChange) => void;
  /** Swaps the line with the one above (-1) or below (1). */
  readonly onStep: (by: -1 | 1) => void;
  readonly onDrag: () => void;
  /**
   * A drop reaches this handler because the item cancels `dragover`; browsers refuse drops on an
   * element that does not.
   */
  readonly onDrop: () => void;
}

export function RequisiteAsListItem({
  requisite,
  certificate,
  isFree,
  isLastEnabled,
  onChange,
  onStep,
  onDrag,
  onDrop,
}: RequisiteAsListItemProps) {
  const { title, dataKey, isEditable, isEnabled = false, isUsedEditedValue = false } = requisite;
  // The limit cuts the typed text before runs of whitespace shrink to one space: with a limit of
  // 5, "ab   cd" is cut to "ab   " and becomes "ab ". Without a limit, `slice` keeps the whole
  // text. Trimming waits for blur, because doing it on each key press would remove the space
  // before the next word could be typed.
  const { editedValue = '', editedValueCharLimit } = requisite;
  // While the editor is open the item is not draggable, so selecting text with the mouse does not
  // start a drag.
  const [isOpen, setIsOpen] = useState(false);
  // The user's own text wins only while `isUsedEditedValue` is set. Going back to the certificate
  // does not erase `editedValue`, so ticking the checkbox and clearing it again restores the text.
  const value = isUsedEditedValue
    ? editedValue || 'Не указано'
    : getPdfCertRequisiteValueByDataKey(certificate, dataKey);
  // Also guards the editor itself: if the list stops being free while `isOpen` is still true, the
  // editor disappears with its button.
  const canEdit = isFree && isEditable === true;

  return (
    <Item
      draggable={isFree && !isOpen}
      onDragStart={onDrag}
      onDragOver={(event) => event.preventDefault()}
      onDrop={onDrop}
    >
      <div className="line">
        {isFree && <DragGrip name={title} onStep={onStep} />}
        <EllipsisText className="title">{title}</EllipsisText>
        <EllipsisText className="value">{showDirectionMarks(value)}</EllipsisText>
        {canEdit && (
          <AppIconButton
            title={isOpen ? 'Закрыть' : 'Редактировать'}
            icon={isOpen ? <X /> : <Pencil />}
            clickAction={() => setIsOpen(!isOpen)}
          />
        )}
        {isFree && (
          <Switch
            checked={isEnabled}
            disabled={isLastEnabled}
            slotProps={{ input: { 'aria-label': title } }}
            onChange={() => onChange({ isEnabled: !isEnabled })}
          />
        )}
      </div>
      {canEdit && isOpen && (
        <div className="editor">
          <OutlinedInput
            multiline
            fullWidth
            sx={{ p: 0 }}
            value={editedValue}
            disabled={!isUsedEditedValue}
            slotProps={{ input: { 'aria-label': title } }}
            onChange={({ target }) =>
              onChange({ editedValue: target.value.slice(0, editedValueCharLimit).replace(/\s+/g, ' ') })
            }
            onBlur={() => onChange({ editedValue: editedValue.trim() })}
          />
          <FormControlLabel
            label="Взять из сертификата"
            control={
              <AppCheckbox
                checked={!isUsedEditedValue}
                onChange={() => onChange({ isUsedEditedValue: !isUsedEditedValue })}
              />
            }
          />
        </div>
      )}
    </Item>
  );
}
