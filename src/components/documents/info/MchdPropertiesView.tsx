/*
 * Renders a power of attorney block by block, using the same `mchdBlocks` as the printing code.
 * The label column is 160 wide if at least one row of the block has a label, and 0 otherwise, so
 * that text without labels gets the full width.
 */
import { styled } from '@mui/material/styles';
import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';
import type { PowerOfAttorney } from '../../../types/documents';
import { Facts } from '../../common/panels/Facts';
import { mchdBlocks } from '../../printing/report/mchdBlocks';
import { VerdictBox } from './VerdictBox';

/**
 * The margin applies only between neighbouring blocks.
 */
const Block = styled('section')(({ theme: { typography } }) => ({
  '& + &': { marginTop: 16 },
  '& > h3': { ...typography.body2, fontWeight: 500, margin: '0 0 8px' },
  '& dl': { padding: '10px 16px' },
}));

/** Shows the contents of a power of attorney, with labels from its schema. */
export const MchdPropertiesView = ({ mchd }: { readonly mchd: PowerOfAttorney }) =>
  mchdBlocks(mchd).map(({ title, rows }, index) => (
    <Block key={index}>
      {title && <h3>{showDirectionMarks(title)}</h3>}
      <VerdictBox>
        <Facts labelWidth={rows.some(([label]) => label) ? 160 : 0} rows={rows} />
      </VerdictBox>
    </Block>
  ));
