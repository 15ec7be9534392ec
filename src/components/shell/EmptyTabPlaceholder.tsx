import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Typography from '@mui/material/Typography';
import { IdCard, Inbox } from 'lucide-react';
import { type Reaction, useAppDispatch, useAppSelector } from '../../store/state';
import { selectIsProviderMissing } from '../../store/user/selectors';
import { EmptyList } from '../common/panels/EmptyList';
import { useAreas } from './joinAreas';
import { useTabRoute } from './tabPlace';

interface EmptyTabPlaceholderProps {
  /** A name from the `placeholders` of an area. */
  readonly tab: string;
  readonly width?: string | number;
  readonly height?: string | number;
  /** Whether a filter other than the search box narrows the list. */
  readonly isFiltered?: boolean;
  /** The placeholder is in the panel beside a list, so a search in the list does not change its text. */
  readonly rightPanel?: boolean;
  /** Replaces the default action of the button, for instance to create a contact in the current group. */
  readonly quickAction?: NonNullable<Reaction>;
}

/** Fills an empty list or panel with an explanation and, if useful, a button. */
export const EmptyTabPlaceholder = ({
  tab,
  width = '100%',
  height = '100%',
  isFiltered = false,
  rightPanel = tab.endsWith('Info'),
  quickAction,
}: EmptyTabPlaceholderProps) => {
  const dispatch = useAppDispatch();
  const { findPlaceholder, findScreen } = useAreas();
  const route = useTabRoute();
  const isSearching = useAppSelector(({ user }) => Boolean(user.searchString[route]));
  const isProviderMissing = useAppSelector(selectIsProviderMissing);
  const { icon, text, action, needsProvider } = findPlaceholder(tab);
  return (
    <Box sx={{ width, height, backgroundColor: 'background.paper' }}>
      {needsProvider && isProviderMissing ? (
        <EmptyList icon={IdCard} text="Папка криптопровайдера недоступна">
          <Typography variant="body2" color="textSecondary">
            Проверьте права на папку данных и перезапустите приложение.
          </Typography>
        </EmptyList>
      ) : (isFiltered || isSearching) && !rightPanel ? (
        <EmptyList icon={Inbox} text="По вашему запросу ничего не найдено" />
      ) : (
        <EmptyList icon={icon} text={text}>
          {action && findScreen(action.route) && (
            <Button
              variant={rightPanel ? 'outlined' : 'contained'}
              onClick={() => dispatch(quickAction ?? action.run)}
            >
              {action.label}
            </Button>
          )}
        </EmptyList>
      )}
    </Box>
  );
};
