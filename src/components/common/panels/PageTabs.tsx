import Tab from '@mui/material/Tab';
import Tabs from '@mui/material/Tabs';
import type { CSSProperties, ReactElement } from 'react';
import { panelId, tabId } from './TabPanel';

interface PageTabsProps {
  /** Names this row of tabs for its panels: a `useId()`. */
  readonly row: string;
  readonly titles: readonly string[];
  /** Before the titles of tabs that something is wrong behind. */
  readonly icons?: readonly (ReactElement | undefined)[];
  /** The place of the chosen one. */
  readonly value: number;
  readonly onChange: (value: number) => void;
  /** What the pages tell about, for screen readers. */
  readonly label?: string;
  /** The titles begin where those of screens do, not where the texts of side panels do. */
  readonly isOfScreen?: boolean;
  readonly style?: CSSProperties;
}

/** The pages of a screen or panel by their titles; each opens a `TabPanel`. */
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
        // Tabs that are not chosen may have no panel.
        aria-controls={index === value ? panelId(row, index) : undefined}
        label={title}
        icon={icons?.[index]}
        iconPosition="start"
      />
    ))}
  </Tabs>
);
