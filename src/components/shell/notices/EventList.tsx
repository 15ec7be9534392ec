/*
 * Draws the list of events and remembers which one is selected and which are unfolded. Both are
 * stored by the notice's `number`, not by its position, so removing an event does not move these
 * marks to another one. Removal and navigation are left to the callbacks of the parent.
 */
import { useState } from 'react';
import type { ListedNotice } from '../../../store/user/userState';
import { LazyRender } from '../../common/panels/LazyRender';
import { EventLogItem } from './EventLogItem';

/** Estimated height in pixels of an event with three lines of text. */
const USUAL_HEIGHT = 85;

interface EventListProps {
  readonly notices: readonly ListedNotice[];
  readonly remove: (notice: ListedNotice) => void;
  readonly openJournal: () => void;
  readonly closeLog: () => void;
}

/** Renders events only when they are scrolled into view, because a failed run can add hundreds of them. */
export const EventList = ({ notices, remove, openJournal, closeLog }: EventListProps) => {
  const [selected, setSelected] = useState<number>();
  const [unfolded, setUnfolded] = useState<readonly number[]>([]);

  // Toggles one event. With [3, 7] unfolded, 7 leaves the shorter list [3], which is taken as it
  // is. For 5 the filter removes nothing, so 5 is added: [3, 7, 5].
  const fold = (number: number): void => {
    const others = unfolded.filter((open) => open !== number);
    setUnfolded(others.length < unfolded.length ? others : [...others, number]);
  };

  return (
    <ul aria-label="События" style={{ flex: 1, overflowY: 'auto', margin: 0, padding: 0, listStyle: 'none' }}>
      {notices.map((notice) => {
        const { number } = notice;
        return (
          <LazyRender key={number} height={USUAL_HEIGHT} component="li">
            <EventLogItem
              notice={notice}
              isSelected={selected === number}
              select={() => setSelected(number)}
              isUnfolded={unfolded.includes(number)}
              fold={() => fold(number)}
              remove={() => remove(notice)}
              openJournal={openJournal}
              closeLog={closeLog}
            />
          </LazyRender>
        );
      })}
    </ul>
  );
};
