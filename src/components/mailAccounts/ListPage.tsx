/*
 * Lays out a scrolling page with an explanation and an add button above the list it is given,
 * leaving all state and the adding itself to the caller.
 */
import Button from '@mui/material/Button';
import { styled } from '@mui/material/styles';
import { Plus } from 'lucide-react';
import type { ReactNode } from 'react';

/**
 * `minHeight: 0` lets the page shrink below its content inside a flex column, so that it scrolls
 * itself.
 */
const Page = styled('div')(({ theme: { look, typography } }) => ({
  ...typography.body2,
  flex: 1,
  minHeight: 0,
  overflowY: 'auto',
  padding: `16px 24px 24px ${look.size.textStart}px`,
  '& > p': { maxWidth: 760, margin: '0 0 16px' },
}));

interface ListPageProps {
  /** Text above the list that explains its purpose. */
  readonly about: string;
  readonly addTitle: string;
  readonly add: () => void;
  /** An `ItemList`, and the panels that it opens. */
  readonly children: ReactNode;
}

export const ListPage = ({ about, addTitle, add, children }: ListPageProps) => (
  <Page>
    <p>{about}</p>
    <Button variant="outlined" startIcon={<Plus size={18} />} onClick={add}>
      {addTitle}
    </Button>
    {children}
  </Page>
);
