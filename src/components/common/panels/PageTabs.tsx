import Tab from '@mui/material/Tab';
import Tabs from '@mui/material/Tabs';
import type { CSSProperties, ReactElement } from 'react';
import { panelId, tabId } from './TabPanel';

interface PageTabsProps {
  /** Connects the tabs to their `TabPanel`s. Use a `useId()`. */
  readonly row: string;
  readonly titles: readonly string[];
  /** Icons before the titles, such as a warning on a tab with invalid fields. */
  readonly icons?: readonly (ReactElement | undefined)[];
  /** Index of the selected tab. */
  readonly value: number;
  readonly onChange: (value: number) => void;
  /** Accessible name. */
  readonly label?: string;
  /** For tabs outside of a side panel. The row then starts at the same left edge as the texts of a screen. */
  readonly isOfScreen?: boolean;
  readonly style?: CSSProperties;
}

/** The row of tabs of a screen or panel. Each tab opens a `TabPanel`. */
export const PageTabs = ({
  row,
  titles,
  icons,
  value,
  onChange,
  label,
  isOfScreen,
  style,
}: PageTabsProps) => (
  <Tabs
    value={value}
    onChange={(_event, index: number) => onChange(index)}
    aria-label={label}
    style={style}
    sx={({ look }) => ({
      flexShrink: 0,
      paddingLeft: `${isOfScreen ? look.size.textStart : look.size.panelPadding}px`,
      paddingRight: `${look.size.panelPadding}px`,
    })}
  >
    {titles.map((title, index) => (
      <Tab
        key={index}
        id={tabId(row, index)}
        // Tabs that are not selected may have no panel that `aria-controls` could refer to.
        aria-controls={index === value ? panelId(row, index) : undefined}
        label={title}
        icon={icons?.[index]}
        iconPosition="start"
      />
    ))}
  </Tabs>
);
