import { styled } from '@mui/material/styles';
import type { ComponentProps } from 'react';

const Panel = styled('div')({ '&[hidden]': { display: 'none' } });

export const tabId = (row: string, index: number): string => `simple-tab-${index}${row}`;
export const panelId = (row: string, index: number): string => `simple-tabpanel-${index}${row}`;

interface TabPanelProps extends ComponentProps<typeof Panel> {
  /** That of its `PageTabs`; nothing while these are not shown. */
  readonly row: string | undefined;
  /** The place of its tab. */
  readonly index: number;
  /** The place of the chosen tab: of any other the panel is hidden and empty. Left out where one panel shows all pages in turn. */
  readonly value?: number;
  /** What it holds stays while it is hidden, such as fields that are checked together. */
  readonly isKept?: boolean;
}

/** What a tab of `PageTabs` opens; `as` names a layout for it. Screen readers tell to which tab it belongs. */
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
