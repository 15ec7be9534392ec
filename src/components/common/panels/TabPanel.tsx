import { styled } from '@mui/material/styles';
import type { ComponentProps } from 'react';

const Panel = styled('div')({ '&[hidden]': { display: 'none' } });

export const tabId = (row: string, index: number): string => `simple-tab-${index}${row}`;
export const panelId = (row: string, index: number): string => `simple-tabpanel-${index}${row}`;

interface TabPanelProps extends ComponentProps<typeof Panel> {
  /** The `row` id of the `PageTabs` that open this panel; undefined while they are not shown. */
  readonly row: string | undefined;
  /** Index of its tab. */
  readonly index: number;
  /** Index of the selected tab. The panel is hidden unless this is its `index`. Left out if one panel shows all pages in turn. */
  readonly value?: number;
  /** Keeps `children` while the panel is hidden, such as fields that are validated together. */
  readonly isKept?: boolean;
}

/** The page that a tab of `PageTabs` opens. `as` replaces the `div` by a layout component, such as `Stacked`. */
export function TabPanel({ row, index, value = index, isKept, children, ...props }: TabPanelProps) {
  const names = row !== undefined && {
    role: 'tabpanel',
    id: panelId(row, index),
    'aria-labelledby': tabId(row, index),
  };
  return (
    <Panel {...props} {...names} hidden={value !== index}>
      {(isKept || value === index) && children}
    </Panel>
  );
}
