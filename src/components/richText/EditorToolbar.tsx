/*
 * Shows formatting buttons for a text editor that lives elsewhere in the window and is looked up
 * by its key. The default component subscribes to the store of open editors, picks the one that
 * was focused last and hands it to `Tools`. There `watched` reduces the editor's state to plain
 * values for the buttons. A click sends a command chain to the editor, whose new state then
 * updates the buttons. Fonts, sizes, colours, lists and alignments are arrays of menu actions that
 * `ToolMenu` opens.
 */
import Button from '@mui/material/Button';
import { styled, useTheme } from '@mui/material/styles';
import type { Editor } from '@tiptap/core';
import { useEditorState } from '@tiptap/react';
import {
  AlignCenter,
  AlignJustify,
  AlignLeft,
  AlignRight,
  Baseline,
  Bold,
  ChevronDown,
  Circle,
  Italic,
  List,
  ListOrdered,
  Redo2,
  Strikethrough,
  Underline,
  Undo2,
} from 'lucide-react';
import { type ReactNode, useState, useSyncExternalStore } from 'react';
import { findEditor, findLastFocusedEditor, onEditorsChange } from '../../store/richText/openEditors';
import { ActionMenu, type MenuAction } from '../common/actions/ActionMenu';
import { AppIconButton } from '../common/actions/AppIconButton';
import { AppTooltip } from '../common/text/AppTooltip';
import { MoreActionsMenu } from '../common/actions/MoreActionsMenu';
import { rovingTabIndex } from '../common/keyboard/rovingTabIndex';
import { useIsNarrowWindow } from '../common/useIsNarrowWindow';
import type { TextEditor } from './editorOf';
import { InsertImageDialog, type PictureOwner } from './InsertImageDialog';
import { InsertLinkDialog } from './InsertLinkDialog';

/**
 * Stands for text without a font of its own. It is left out of `FONTS`, because its menu entry
 * removes the font instead of setting one.
 */
const DEFAULT_FONT = 'Inter';
const FONTS = ['Arial', 'Courier New', 'Georgia', 'Tahoma', 'Times New Roman', 'Trebuchet MS', 'Verdana'];
/**
 * In pixels. It must also be in `SIZES`, or no entry would remove a size again. It does not change
 * how text is drawn: that comes from the styles in `RichTextArea`, so both have to agree.
 */
const DEFAULT_SIZE = 14;
const SIZES = [8, 9, 10, 11, 12, 14, 16, 18, 24, 30, 36, 48, 60, 72];
/**
 * The keys are the menu texts, in this order, and the values are set as text colours. Black is
 * added by `Tools` as the entry that removes the colour.
 */
const COLORS = {
  Серый: '#5C5F63',
  Красный: '#CC4533',
  Оранжевый: '#C2570C',
  Жёлтый: '#B58900',
  Зелёный: '#2E7D32',
  Бирюзовый: '#067979',
  Голубой: '#0C73CE',
  Синий: '#164888',
  Фиолетовый: '#6B3FA0',
};

/**
 * The divider belongs to a group that follows another one, so the first group has none, whether or
 * not the undo buttons are shown.
 */
const Bar = styled('div')(({ theme: { look } }) => ({
  display: 'flex',
  alignItems: 'center',
  flexShrink: 0,
  gap: 4,
  '& .MuiIconButton-root:not(:hover, .Mui-disabled, [aria-pressed=true])': { color: look.icon.rest },
  '& [aria-pressed=true]': { backgroundColor: look.row.ticked },
  '& > .group': { display: 'flex', alignItems: 'center', gap: 2 },
  '& > .group + .group': { paddingLeft: 8, marginLeft: 4, borderLeft: `1px solid ${look.line.strong}` },
}));

interface ToolMenuProps {
  readonly title: string;
  readonly list: readonly MenuAction[];
  /** The current value. If left out, the button shows `icon`. */
  readonly text?: string;
  /**
   * Ignored if `text` is given, even if that is an empty string.
   */
  readonly icon?: ReactNode;
}

function ToolMenu({ title, list, text, icon }: ToolMenuProps) {
  // The clicked button, which places the menu and also tells that it is open. Null means closed.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  return (
    <>
      {text === undefined ? (
        <AppIconButton
          {...{ title, icon }}
          isOn={anchor !== null}
          clickAction={({ currentTarget }) => setAnchor(currentTarget)}
        />
      ) : (
        <AppTooltip title={title}>
          <Button
            variant="text"
            aria-label={`${title}: ${text}`}
            aria-haspopup="menu"
            endIcon={<ChevronDown size={16} />}
            onClick={({ currentTarget }) => setAnchor(currentTarget)}
          >
            <span
              style={{ maxWidth: 96, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' }}
            >
              {text}
            </span>
          </Button>
        </AppTooltip>
      )}
      <ActionMenu list={list} anchor={anchor} close={() => setAnchor(null)} />
    </>
  );
}

/** Returns "14" for "14px". Other units are kept. */
const sizeName = (size: string | undefined): string => size?.replace(/px$/, '') ?? String(DEFAULT_SIZE);
/**
 * Returns the first font of a CSS list without its quotes: `"Courier New", monospace` becomes
 * `Courier New`. A missing or empty list gives the default.
 */
const fontName = (family: string | undefined): string =>
  family?.split(',')[0]?.replace(/["']/g, '').trim() || DEFAULT_FONT;

/**
 * Runs inside `useEditorState`, which compares the result with the previous one by content, so
 * typing renders the toolbar again only if one of these values changes.
 */
function watched(editor: Editor) {
  // Without a text style at the cursor these are undefined, so font and size fall back to the
  // defaults and the colour icon keeps its normal colour.
  const { color, fontFamily, fontSize } = editor.getAttributes('textStyle') as Record<
    string,
    string | undefined
  >;
  return {
    canUndo: editor.can().undo(),
    canRedo: editor.can().redo(),
    font: fontName(fontFamily),
    size: sizeName(fontSize),
    color,
    bold: editor.isActive('bold'),
    italic: editor.isActive('italic'),
    underline: editor.isActive('underline'),
    strike: editor.isActive('strike'),
  };
}

export interface EditorToolbarProps {
  /**
   * The key of the `RichText` that the toolbar belongs to. Nothing is shown while no editor is
   * open for it.
   */
  readonly editorKey: string;
  /**
   * `editorKey` of a second editor, such as that of the signature below a letter. The toolbar changes the text that was focused
   * last, but pictures are always inserted into the first editor.
   */
  readonly besideKey?: string;
  /** The toolbar of a letter has more buttons than that of a mail signature. */
  readonly kind: 'letter' | 'signature';
  /** The letter or mail signature that pictures are stored for. */
  readonly pictureOwner: PictureOwner;
  /** Called with the content id of each picture, and awaited before the picture is inserted. */
  readonly onPicture?: (cid: string) => Promise<void>;
}

function Tools({
  editor,
  pictureText,
  kind,
  pictureOwner,
  onPicture,
}: Omit<EditorToolbarProps, 'editorKey' | 'besideKey'> & {
  /**
   * Receives the formatting and the links. It belongs to `pictureText` unless the second text was
   * focused last.
   */
  readonly editor: Editor;
  readonly pictureText: TextEditor;
}) {
  const now = useEditorState({ editor, selector: ({ editor: watchedEditor }) => watched(watchedEditor) });
  const { look, palette } = useTheme();
  const icon = { size: look.iconSize.toolbar };
  const isNarrow = useIsNarrowWindow();
  // Only begins a chain. Nothing happens until the `.run()` at its end. `focus` brings the cursor
  // back to the text, since an open menu takes the focus.
  const run = () => editor.chain().focus();
  const isLetter = kind === 'letter';

  const sizes = SIZES.map((size) => ({
    text: String(size),
    // 14 removes the size, so that such text follows the default. 18 sets "18px", which `sizeName`
    // turns back into "18" for the button.
    action: () => (size === DEFAULT_SIZE ? run().unsetFontSize() : run().setFontSize(`${size}px`)).run(),
  }));
  const fonts = [
    { text: DEFAULT_FONT, action: () => run().unsetFontFamily().run() },
    ...FONTS.map((font) => ({ text: font, action: () => run().setFontFamily(font).run() })),
  ];
  const colors = [
    {
      text: 'Чёрный',
      icon: <Circle {...icon} fill={palette.text.primary} color={palette.text.primary} />,
      action: () => run().unsetColor().run(),
    },
    ...Object.entries(COLORS).map(([text, color]) => ({
      text,
      icon: <Circle {...icon} fill={color} color={color} />,
      action: () => run().setColor(color).run(),
    })),
  ];
  // Used by a menu of its own or, in a narrow window, by the shared menu. Choosing the same kind
  // again removes the list, whereas choosing the same alignment twice changes nothing.
  const lists = [
    {
      text: 'Маркированный список',
      icon: <List {...icon} />,
      action: () => run().toggleBulletList().run(),
    },
    {
      text: 'Нумерованный список',
      icon: <ListOrdered {...icon} />,
      action: () => run().toggleOrderedList().run(),
    },
  ];
  // `as const` keeps each row a tuple, or else the type of `Icon` would include strings. `Icon`
  // needs its capital letter, because JSX takes lowercase names for HTML tags.
  const alignments = (
    [
      ['По левому краю', AlignLeft, 'left'],
      ['По центру', AlignCenter, 'center'],
      ['По правому краю', AlignRight, 'right'],
      ['По ширине', AlignJustify, 'justify'],
    ] as const
  ).map(([text, Icon, side]) => ({
    text,
    icon: <Icon {...icon} />,
    action: () => run().setTextAlign(side).run(),
  }));
  return (
    <Bar
      ref={rovingTabIndex}
      role="toolbar"
      aria-label="Оформление текста"
      onMouseDown={(event) => {
        // Keeps the focus and the selection in the text. React also passes events from dialogs that were opened here, which must
        // keep their own focus.
        if (event.currentTarget.contains(event.target as Node)) event.preventDefault();
      }}
    >
      {isLetter && (
        <div className="group">
          <AppIconButton
            title="Отменить"
            icon={<Undo2 {...icon} />}
            disabled={!now.canUndo}
            clickAction={() => run().undo().run()}
          />
          <AppIconButton
            title="Вернуть"
            icon={<Redo2 {...icon} />}
            disabled={!now.canRedo}
            clickAction={() => run().redo().run()}
          />
        </div>
      )}
      <div className="group">
        <ToolMenu title="Шрифт" text={now.font} list={fonts} />
        <ToolMenu title="Размер шрифта" text={now.size} list={sizes} />
      </div>
      <div className="group">
        <AppIconButton
          title="Полужирный"
          icon={<Bold {...icon} />}
          isOn={now.bold}
          clickAction={() => run().toggleBold().run()}
        />
        <AppIconButton
          title="Курсив"
          icon={<Italic {...icon} />}
          isOn={now.italic}
          clickAction={() => run().toggleItalic().run()}
        />
        <AppIconButton
          title="Подчёркнутый"
          icon={<Underline {...icon} />}
          isOn={now.underline}
          clickAction={() => run().toggleUnderline().run()}
        />
        <AppIconButton
          title="Зачёркнутый"
          icon={<Strikethrough {...icon} />}
          isOn={now.strike}
          clickAction={() => run().toggleStrike().run()}
        />
        {isLetter && (
          <ToolMenu title="Цвет текста" icon={<Baseline {...icon} color={now.color} />} list={colors} />
        )}
      </div>
      <div className="group">
        <InsertLinkDialog editor={editor} />
      </div>
      <div className="group">
        <InsertImageDialog text={pictureText} owner={pictureOwner} onStored={onPicture} />
        {isLetter && !isNarrow && <ToolMenu title="Список" icon={<List {...icon} />} list={lists} />}
        {isLetter && !isNarrow && (
          <ToolMenu title="Выравнивание" icon={<AlignLeft {...icon} />} list={alignments} />
        )}
        {isLetter && isNarrow && (
          <MoreActionsMenu
            list={[
              { text: 'Список', entries: lists },
              { text: 'Выравнивание', entries: alignments },
            ]}
          />
        )}
      </div>
    </Bar>
  );
}

export default function EditorToolbar({ editorKey, besideKey, ...props }: EditorToolbarProps) {
  const text = useSyncExternalStore(onEditorsChange, () => findEditor(editorKey)) as TextEditor | undefined;
  const used = useSyncExternalStore(onEditorsChange, () =>
    findLastFocusedEditor(editorKey, besideKey),
  ) as typeof text;
  // The toolbar can render before the editor exists, for example while `RichTextArea` still opens
  // a long text in steps.
  if (!text || !used) return undefined;
  // A different key makes React build `Tools` anew when the other text is focused, so that an open
  // menu or a half-filled link dialog does not carry over to another editor.
  const key = used === text ? editorKey : besideKey;
  return <Tools key={key} editor={used.editor} pictureText={text} {...props} />;
}
