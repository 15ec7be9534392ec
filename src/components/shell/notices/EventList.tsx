import { useVirtualizer } from '@tanstack/react-virtual';
import { useRef, useState } from 'react';
import type { ListedNotice } from '../../../store/user/userState';
import { EventLogItem } from './EventLogItem';

/** Three lines of text. */
const USUAL_HEIGHT = 85;
/** The arrow keys lead to a neighbour that must be there already. */
const BEYOND_VIEW = 5;

interface EventListProps {
  readonly notices: readonly ListedNotice[];
  readonly remove: (notice: ListedNotice) => void;
  readonly openJournal: () => void;
  readonly closeLog: () => void;
}

/** Events of any number: a failed batch may bring hundreds at once. */
export const EventList = ({ notices, remove, openJournal, closeLog }: EventListProps) => {
  const [selected, setSelected] = useState<number>();
  const [unfolded, setUnfolded] = useState<readonly number[]>([]);
  const scroller = useRef<HTMLDivElement>(null);
  // eslint-disable-next-line react-hooks/incompatible-library -- nothing is memoized by a compiler here
  const virtualizer = useVirtualizer({
    count: notices.length,
    getScrollElement: () => scroller.current,
    getItemKey: (index) => notices[index]!.number,
    estimateSize: () => USUAL_HEIGHT,
    overscan: BEYOND_VIEW,
  });
  const items = virtualizer.getVirtualItems();

  const fold = (number: number): void => {
    const others = unfolded.filter((open) => open !== number);
    setUnfolded(others.length < unfolded.length ? others : [...others, number]);
  };

  return (
    <div ref={scroller} style={{ flex: 1, overflowY: 'auto' }}>
      <ul
        aria-label="События"
        style={{
          boxSizing: 'border-box',
          height: virtualizer.getTotalSize(),
          margin: 0,
          padding: `${items[0]?.start ?? 0}px 0 0`,
          listStyle: 'none',
        }}
      >
        {items.map(({ index }) => {
          const notice = notices[index]!;
          const { number } = notice;
          return (
            <EventLogItem
              key={number}
              ref={virtualizer.measureElement}
              index={index}
              notice={notice}
              isSelected={selected === number}
              select={() => setSelected(number)}
              isUnfolded={unfolded.includes(number)}
              fold={() => fold(number)}
              remove={() => remove(notice)}
              openJournal={openJournal}
              closeLog={closeLog}
            />
          );
        })}
      </ul>
    </div>
  );
};
