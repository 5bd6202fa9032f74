/*
 * Draws the buttons that switch workspaces and hide parts of the editor. Each toggle reads its
 * state from EditorLayoutStore, picks the label or command for what the next press does, and hands
 * both to LayoutToggle, which draws them all alike. A press calls a store action, and the changed
 * state draws the button anew.
 */
import { ChartNoAxesColumn, ChartNoAxesGantt, Focus, Palette, PanelLeft } from 'lucide'
import type { HotkeyCommand } from '@/base/hotkeys'
import type { TextKey } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { Button } from '@/ui/kit/button'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { useCommandWords } from '@/ui/timeline/hotkey-text'
import { EditorLayoutStore } from './layout-store'

/**
 * Created once outside the components, so that React sees the same component type in each render
 * and does not mount the icon anew.
 */
const LeftSideIcon = createIcon(PanelLeft, 'LeftSideIcon')
const FocusIcon = createIcon(Focus, 'FocusIcon')
const ColorIcon = createIcon(Palette, 'ColorIcon')
const MotionIcon = createIcon(ChartNoAxesGantt, 'MotionIcon')
const ScopesIcon = createIcon(ChartNoAxesColumn, 'ScopesIcon')

export function ColorWorkspaceToggle() {
  const { workspace, preferences, setWorkspace, toggleColorScopes } = useStore(
    EditorLayoutStore,
    (state) => state,
  )
  // The one button leads both ways: in 'color' it returns to 'edit', and from 'edit' or 'motion'
  // it goes to 'color'. The scopes button appears only while grading, and toggles a preference of
  // that workspace.
  const isGrading = workspace === 'color'
  return (
    <>
      {isGrading && (
        <LayoutToggle
          testId="editor-scopes-toggle"
          Icon={ScopesIcon}
          labelKey="preview.scopes.title"
          isPressed={preferences.colorScopesOpen}
          isHighlighted={false}
          onClick={toggleColorScopes}
        />
      )}
      <LayoutToggle
        testId="editor-color-toggle"
        Icon={ColorIcon}
        labelKey="editor.colorPanel.dockLabel"
        command={isGrading ? 'WORKSPACE_EDIT' : 'WORKSPACE_COLOR'}
        isPressed={isGrading}
        isHighlighted={isGrading}
        onClick={() => setWorkspace(isGrading ? 'edit' : 'color')}
      />
    </>
  )
}

export function MotionWorkspaceToggle() {
  const { workspace, setWorkspace } = useStore(EditorLayoutStore, (state) => state)
  // The store holds a single workspace, so pressing this in 'color' goes straight to 'motion' and
  // releases the color button.
  const isAnimating = workspace === 'motion'
  return (
    <LayoutToggle
      testId="editor-motion-toggle"
      Icon={MotionIcon}
      labelKey="editor.compose.title"
      command={isAnimating ? 'WORKSPACE_EDIT' : 'WORKSPACE_ANIMATE'}
      isPressed={isAnimating}
      isHighlighted={isAnimating}
      onClick={() => setWorkspace(isAnimating ? 'edit' : 'motion')}
    />
  )
}

export function LeftSideToggle() {
  // In focus mode the left side is gone anyway, so the button stays pressed if it was, but loses
  // its highlight to the focus button.
  const { leftSideHidden, focusMode, toggleLeftSide } = useStore(EditorLayoutStore, (state) => state)
  return (
    <LayoutToggle
      testId="editor-right-side-toggle"
      Icon={LeftSideIcon}
      labelKey={leftSideHidden ? 'editor.shell.showLeftSide' : 'editor.shell.hideLeftSide'}
      command="TOGGLE_LEFT_SIDE"
      isPressed={leftSideHidden}
      isHighlighted={leftSideHidden && !focusMode}
      onClick={toggleLeftSide}
    />
  )
}

export function FocusModeToggle() {
  const { focusMode, toggleFocusMode } = useStore(EditorLayoutStore, (state) => state)
  return (
    <LayoutToggle
      testId="editor-focus-toggle"
      Icon={FocusIcon}
      labelKey={focusMode ? 'editor.shell.leaveFocus' : 'editor.shell.focus'}
      command="TOGGLE_FOCUS_MODE"
      isPressed={focusMode}
      isHighlighted={focusMode}
      onClick={toggleFocusMode}
    />
  )
}

interface LayoutToggleProps {
  testId: string
  Icon: IconComponent
  labelKey: TextKey
  /** What a press does, where it has a key. */
  command?: HotkeyCommand
  /**
   * Told to assistive technology through aria-pressed.
   */
  isPressed: boolean
  /**
   * Only for the styles, and apart from isPressed because the two can differ: open scopes are
   * pressed without a highlight.
   */
  isHighlighted: boolean
  onClick(): void
}

function LayoutToggle(props: LayoutToggleProps) {
  const { testId, Icon, labelKey, command, isPressed, isHighlighted, onClick } = props
  // The button holds nothing but an icon, so this label is its accessible name as well as the
  // basis of the tooltip.
  const label = useTranslate()(labelKey)
  const { tooltip } = useCommandWords({ label, hotkey: command })
  return (
    <Button
      variant="ghost"
      size="icon-sm"
      data-testid={testId}
      aria-label={label}
      aria-pressed={isPressed}
      data-highlighted={isHighlighted}
      data-tooltip={tooltip}
      data-tooltip-side="bottom"
      onClick={onClick}
    >
      <Icon />
    </Button>
  )
}
