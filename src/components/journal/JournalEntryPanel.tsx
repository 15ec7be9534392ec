/*
 * Shows the journal entry that is selected in a tab, with its title, its text in paragraphs and a
 * button to copy both. The entry is not stored as such: it is found by the selected id among the
 * entries that pass the filter. If none matches, a placeholder takes its place in a panel of the
 * same size.
 */
import Typography from '@mui/material/Typography';
import { showDirectionMarks } from '../../shared/text/showDirectionMarks';
import { filterJournalEntries } from '../../store/journal/filterJournalEntries';
import { useAppSelector } from '../../store/state';
import { CopyButton } from '../common/actions/CopyButton';
import { PanelBody } from '../common/layout';
import { LongText } from '../common/text/LongText';
import { PanelHead } from '../common/panels/PanelHead';
import { SidePanel, type SidePanelProps } from '../common/panels/SidePanel';
import { EmptyTabPlaceholder } from '../shell/EmptyTabPlaceholder';
import { useTabKey } from '../shell/tabPlace';

/** Separates the paragraphs in the text of an entry. */
const PIECES = '\t ';

/** The whole text of the selected entry. */
export function JournalEntryPanel(size: Pick<SidePanelProps, 'width' | 'onWidth'>) {
  const index = useTabKey();
  const { notes } = useAppSelector((state) => filterJournalEntries(state, index));
  const selectedId = useAppSelector(({ logJournal }) => logJournal.selectedNoteId[index]);
  // The search covers only the filtered entries, so the panel becomes empty when the filter hides
  // the selected entry, even though its id is still stored.
  const entry = notes.find(({ id }) => id === selectedId);
  if (!entry) {
    return (
      <SidePanel label="Событие" {...size}>
        <EmptyTabPlaceholder tab="journalInfo" />
      </SidePanel>
    );
  }
  // The empty defaults keep `split` and the copied text from meeting `undefined`. An entry without
  // text yields a single empty paragraph.
  const { operation, title = '', text = '' } = entry;
  // The button copies the title and text as stored: the separators remain in the text, and the
  // marks that `showDirectionMarks` makes visible in the title are not added.
  return (
    <SidePanel label="Событие" {...size}>
      <PanelHead title={operation}>
        <CopyButton text={`${title}\n${text}`} />
      </PanelHead>
      {/* The key resets the scroll position when another entry is selected. */}
      <PanelBody key={entry.id} sx={{ userSelect: 'text', '& > div': { mb: 1.5 } }}>
        <Typography variant="body1" sx={{ fontWeight: 500, mb: 2 }}>
          {showDirectionMarks(title)}
        </Typography>
        {text.split(PIECES).map((piece, place) => (
          <LongText key={place} text={piece} />
        ))}
      </PanelBody>
    </SidePanel>
  );
}
