import { Focus, PanelLeft } from 'lucide'
import { useStore } from '@/base/use-store'
import { Button } from '@/ui/kit/button'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { EditorLayoutStore } from './layout-store'

const LeftSideIcon = createIcon(PanelLeft, 'LeftSideIcon')
const FocusIcon = createIcon(Focus, 'FocusIcon')

export function LeftSideToggle() {
  const { leftSideHidden, focusMode, toggleLeftSide } = useStore(EditorLayoutStore, (state) => state)
  return (
    <LayoutToggle
      testId="editor-right-side-toggle"
      Icon={LeftSideIcon}
      labelKey={leftSideHidden ? 'editor.shell.showLeftSide' : 'editor.shell.hideLeftSide'}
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
      isPressed={focusMode}
      isHighlighted={focusMode}
      onClick={toggleFocusMode}
    />
  )
}

interface LayoutToggleProps {
  testId: string
  Icon: IconComponent
  labelKey: string
  isPressed: boolean
  isHighlighted: boolean
  onClick(): void
}

function LayoutToggle({ testId, Icon, labelKey, isPressed, isHighlighted, onClick }: LayoutToggleProps) {
  const label = useTranslate()(labelKey)
  return (
    <Button
      variant="ghost"
      size="icon-sm"
      data-testid={testId}
      aria-label={label}
      aria-pressed={isPressed}
      data-highlighted={isHighlighted}
      data-tooltip={label}
      data-tooltip-side="bottom"
      onClick={onClick}
    >
      <Icon />
    </Button>
  )
}
