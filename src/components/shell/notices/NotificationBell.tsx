import Badge from '@mui/material/Badge';
import { Bell } from 'lucide-react';
import { useState } from 'react';
import { useAppSelector } from '../../../store/state';
import type { NoticePlace } from '../../../store/user/errors';
import { selectErrorRoute } from '../../../store/user/selectors';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { NoticesPanel } from './NoticesPanel';
import { NoticePopUp } from './NoticePopUp';
import { countNew, selectNotices } from './noticeSelectors';

/** Shows the number of unseen events and the newest of them. A click opens the list of all events. */
export const NotificationBell = () => {
  const route = useAppSelector(selectErrorRoute);
  const ofTab = useAppSelector((state) => countNew(selectNotices(state, route)));
  const ofProgram = useAppSelector((state) => countNew(selectNotices(state, 'global')));
  const [isOpen, setIsOpen] = useState(false);
  const [chosen, setChosen] = useState<NoticePlace>('global');
  const count = ofTab + ofProgram;
  // `chosen` may be the route of a tab that is no longer shown, so use the current one.
  const place = chosen === 'global' ? 'global' : route;

  const open = (): void => {
    // Open the list that has unseen events.
    if (count > 0) setChosen(ofTab > 0 ? route : 'global');
    setIsOpen(true);
  };

  return (
    <>
      <AppIconButton
        title="События"
        name={count > 0 ? `События: новых ${count}` : undefined}
        className="strong"
        clickAction={open}
        icon={
          <Badge badgeContent={count} sx={{ '& .MuiBadge-badge': { top: 2, right: 1 } }}>
            <Bell />
          </Badge>
        }
      />
      <NoticePopUp count={count} isHidden={isOpen} openLog={open} />
      <NoticesPanel isOpen={isOpen} place={place} choosePlace={setChosen} close={() => setIsOpen(false)} />
    </>
  );
};
