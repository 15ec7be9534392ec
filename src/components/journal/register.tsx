/*
 * Describes the journal area to the shell: its store slice, its one route with a title, refresh
 * button and search panel, and the placeholders for an empty list and an empty entry panel.
 */
import { MousePointerClick, ScrollText } from 'lucide-react';
import { journalSlice } from '../../store/journal/journalSlice';
import type { Area } from '../shell/area';
import { lazyPart } from '../shell/lazyParts';
import { JournalRefreshButton } from './JournalRefreshButton';

const TITLE = 'Журнал событий';

const journal: Area = {
  slices: [journalSlice],
  screens: [
    {
      path: '/journal/:index',
      // Key "0" gives the general title, and so does an archive whose name is missing or empty.
      title: ({ logJournal }, key) => (key !== '0' && logJournal.journal[key]?.journalName) || TITLE,
      Component: lazyPart('JournalScreen'),
      TitleExtras: JournalRefreshButton,
      search: {
        Filter: lazyPart('JournalFilterPanel'),
        isFiltered: ({ logJournal }, key) => key in logJournal.searchParams,
      },
    },
  ],
  placeholders: {
    journal: { icon: ScrollText, text: 'В журнале пока нет событий' },
    journalInfo: { icon: MousePointerClick, text: 'Выберите событие, чтобы узнать подробности' },
  },
};

export default journal;
