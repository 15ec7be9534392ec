import Badge from '@mui/material/Badge';
import { Bell } from 'lucide-react';
import { useState } from 'react';
import { useAppSelector } from '../../../store/state';
import type { NoticePlace } from '../../../store/user/errors';
import { selectErrorRoute } from '../../../store/user/selectors';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { EventLogPanel } from './EventLogPanel';
import { NoticePopUp } from './NoticePopUp';
import { countNew, selectNotices } from './noticeSelectors';

/** How many events nobody has looked at, the newest of them, and the list of all. */
export const NotificationBell = () => {
  const route = useAppSelector(selectErrorRoute);
  const ofTab = useAppSelector((state) => countNew(selectNotices(state, route)));
  const ofProgram = useAppSelector((state) => countNew(selectNotices(state, 'global')));
  const [isOpen, setIsOpen] = useState(false);
  const [chosen, setChosen] = useState<NoticePlace>('global');
  const count = ofTab + ofProgram;
  // The list of a tab that is no longer shown gives way to that of the shown one.
  const place = chosen === 'global' ? 'global' : route;

  const open = (): void => {
    // What is new comes first.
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
      <EventLogPanel isOpen={isOpen} place={place} choosePlace={setChosen} close={() => setIsOpen(false)} />
    </>
  );
};
