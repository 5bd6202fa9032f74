/*
 * Lays the children above the timeline dock and keeps the dock's height as a percentage of the
 * view, changed by drag, keys or double click. The size lives in state, begins from the stored
 * value and is written back by settle; during a drag only the CSS variable --timeline-size moves.
 * The dock picks its panel by the deferred workspace, and the same value helps to set the least
 * size. Limits are applied again when drawing, so the size in state may lie outside them.
 */
import './split-view.css'
import {
  type KeyboardEvent,
  memo,
  type PointerEvent,
  type ReactNode,
  useCallback,
  useDeferredValue,
  useRef,
  useState,
} from 'react'
import { startPointerDrag } from '@/base/pointer-drag'
import { useStore } from '@/base/use-store'
import { AgentEditingLock } from '@/conversation/lock/agent-editing-lock'
import { SelectionStore } from '@/document/core/selection-store'
import type { FrameRange } from '@/editing/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { ErrorBoundary } from '../start/error-boundary'
import { AddMenu } from './add-menu'
import { hasAssistant } from './assistant-place'
import { EditorLayoutStore } from './layout-store'
import { clampWidth } from './panel-widths'
import { ColorPage, MotionPanel, TimelinePanel } from './places'
import {
  readStoredTimelineSize,
  storeTimelineSize,
  timelineSizeWith,
  timelineSplitLimits,
} from './timeline-split'

interface TimelineDockProps {
  isMinimized: boolean
  onToggleMinimized(): void
}

/**
 * One element for all drawings, so the panels that get it see the same prop each time.
 */
const ADD_MENU = <AddMenu />

const askAboutSpan = async ({ start, end }: FrameRange) => {
  const { pointAt } = await import('@/ui/panels/agent/point-at')
  pointAt({ kind: 'span', startFrame: start, endFrame: end })
}

/** Drawn again only when it is minimized or restored, whatever moves above it. */
const TimelineDock = memo(function TimelineDock(props: TimelineDockProps) {
  const workspace = useShownWorkspace()
  return (
    <div className="quobrix-editor-timeline">
      <ErrorBoundary level="feature">
        {workspace === 'color' && <ColorPage />}
        {workspace === 'motion' && <MotionPanel {...props} addMenu={ADD_MENU} />}
        {workspace === 'edit' && (
          <TimelinePanel
            {...props}
            addMenu={ADD_MENU}
            onAskAboutSpan={hasAssistant() ? askAboutSpan : undefined}
          />
        )}
      </ErrorBoundary>
    </div>
  )
})

/** Panels with thousands of rows come and go bit by bit, and let the page answer meanwhile. */
function useShownWorkspace() {
  // While the new panel is being prepared the old value is still returned, so the old panel stays
  // up, also if the new one suspends.
  return useDeferredValue(useStore(EditorLayoutStore, (state) => state.workspace))
}

const KEY_STEP_PERCENT = 4
const DRAG_THRESHOLD_PX = 2

/** The picture with its neighbours above, the timeline below, and the line between them that the person moves. */
export function SplitView({ children }: { children: ReactNode }) {
  const translate = useTranslate()
  const view = useRef<HTMLDivElement>(null)
  const [size, setSize] = useState(readStoredTimelineSize)
  const [isMinimized, setIsMinimized] = useState(false)
  // Must keep its identity: a new function at each drawing would defeat the memo around
  // TimelineDock.
  const toggleMinimized = useCallback(() => setIsMinimized((is) => !is), [])
  const isGrading = useShownWorkspace() === 'color'
  const showsKeyframes = useStore(SelectionStore, (state) => state.editKeyframePanelOpen)
  const { maxSize, defaultSize, ...limits } = timelineSplitLimits(innerHeight)
  const content = isGrading ? 'color' : showsKeyframes ? 'keyframes' : null
  // timelineSizeWith already takes the larger of the content's need and the usual minimum. At an
  // innerHeight of 836 there are 800 px to share, so the 350 px for color ask for 43.75 percent.
  const minSize = content ? timelineSizeWith(content, innerHeight) : limits.minSize
  const hold = (next: number) => clampWidth(next, { min: minSize, max: maxSize })

  const settle = (next: number) => {
    setSize(next)
    setIsMinimized(false)
    storeTimelineSize(next)
  }
  const startDrag = (press: PointerEvent<HTMLElement>) => {
    if (press.button !== 0 || !view.current) return
    const { height, bottom } = view.current.getBoundingClientRect()
    // How far below the handle's top it was pressed; without it the line would jump at the first
    // move. With a height of 800, a bottom of 836, a grip of 3 and the pointer at 435, the share
    // is 100 * (836 - 435 + 3) / 800 = 50.5 before the limits.
    const grip = press.clientY - press.currentTarget.getBoundingClientRect().top
    let latest = size
    // The clips are not drawn again until the drag has ended.
    const show = (next: number) => view.current?.style.setProperty('--timeline-size', `${next}%`)
    startPointerDrag(press, {
      threshold: DRAG_THRESHOLD_PX,
      holder: press.currentTarget,
      move({ clientY }) {
        latest = hold((100 * (bottom - clientY + grip)) / height)
        setIsMinimized(false)
        // The line above may draw the view again, but size has not changed, so React sees the same
        // style and does not overwrite the variable set here.
        show(latest)
      },
      end: () => settle(latest),
      cancel: () => show(size),
    })
  }
  const step = (event: KeyboardEvent) => {
    // The inner hold starts from the size on the screen. With 20 in state and a minimum of 40,
    // ArrowUp gives 44; from the bare 20 it would be 24, held at 40, and nothing would move.
    const next = {
      ArrowUp: hold(hold(size) + KEY_STEP_PERCENT),
      ArrowDown: hold(hold(size) - KEY_STEP_PERCENT),
      Home: maxSize,
      End: minSize,
      Enter: defaultSize,
    }[event.key]
    if (next === undefined) return
    event.preventDefault()
    event.stopPropagation()
    settle(next)
  }

  return (
    <div
      ref={view}
      className="quobrix-split-view"
      data-minimized={isMinimized || undefined}
      style={{ '--timeline-size': `${hold(size)}%` } as React.CSSProperties}
    >
      {children}
      {/* biome-ignore lint/a11y/useSemanticElements: a separator that moves takes the focus, which hr cannot. */}
      <div
        className="quobrix-split-handle"
        role="separator"
        tabIndex={0}
        aria-orientation="horizontal"
        aria-label={translate('editor.shell.resizeTimeline')}
        aria-valuemin={Math.round(minSize)}
        aria-valuemax={Math.round(maxSize)}
        aria-valuenow={Math.round(hold(size))}
        onPointerDown={startDrag}
        onDoubleClick={() => settle(defaultSize)}
        onKeyDown={step}
      />
      <AgentEditingLock>
        <TimelineDock isMinimized={isMinimized} onToggleMinimized={toggleMinimized} />
      </AgentEditingLock>
    </div>
  )
}
