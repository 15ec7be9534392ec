/*
 * Draws one chip whose cross dispatches `remove`, an action prepared by the chip's provider, so no
 * route is needed here.
 */
import Chip from '@mui/material/Chip';
import { X } from 'lucide-react';
import { useAppDispatch } from '../../../store/state';
import { AppTooltip } from '../../common/text/AppTooltip';
import { EllipsisText } from '../../common/text/EllipsisText';
import type { SearchChip } from '../area';

/** An active filter, with a cross that removes it. */
export const SearchFilterChip = ({ chip: { label, remove } }: { readonly chip: SearchChip }) => {
  const dispatch = useAppDispatch();
  // A click on the label stops here, as the surrounding search box would otherwise react by
  // focusing its input.
  return (
    <Chip
      size="small"
      sx={{ maxWidth: 240, flex: 'none' }}
      label={<EllipsisText>{label}</EllipsisText>}
      onClick={(event) => event.stopPropagation()}
      onDelete={() => dispatch(remove)}
      deleteIcon={
        <AppTooltip title="Удалить запрос">
          <X size={14} />
        </AppTooltip>
      }
    />
  );
};
