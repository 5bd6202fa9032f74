import { type KeyboardEvent, type PointerEvent, useLayoutEffect, useState } from 'react'
import { parentOf } from '@/base/known-elements'
import { startPointerDrag } from '@/base/pointer-drag'
import { useElement } from '@/base/use-element'
import { useTranslate } from '@/ui/kit/use-translate'

/** Its toolbar, ruler and one row. */
const MIN_HEIGHT_PX = 92
const KEY_STEP_PX = 24

/** For as long as the page lives. */
let chosenHeight: number | null = null

/** Gives the editor some of the tracks' room, or takes it. */
export function PanelResizeHandle() {
  const translate = useTranslate()
  const handle = useElement<HTMLDivElement>()
  const panel = () => parentOf(handle.current)
  const [shownHeight, setShownHeight] = useState(MIN_HEIGHT_PX)
  useLayoutEffect(() => {
    const panel = parentOf(handle.current)
    if (chosenHeight !== null) setHeight(panel, chosenHeight)
    setShownHeight(panel.offsetHeight)
  }, [])
  const resize = (height: number) => {
    setHeight(panel(), Math.max(MIN_HEIGHT_PX, height))
    // The styles keep some room for the tracks.
    chosenHeight = panel().offsetHeight
    setShownHeight(chosenHeight)
  }
  const startDrag = (press: PointerEvent<HTMLElement>) => {
    if (press.button !== 0) return
    const before = panel().offsetHeight
    startPointerDrag(press, {
      holder: press.currentTarget,
      move: ({ clientY }) => resize(before + press.clientY - clientY),
      cancel: () => resize(before),
    })
  }
  const step = (event: KeyboardEvent) => {
    const change = { ArrowUp: KEY_STEP_PX, ArrowDown: -KEY_STEP_PX }[event.key]
    if (change === undefined) return
    event.preventDefault()
    event.stopPropagation()
    resize(panel().offsetHeight + change)
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a separator that moves takes the focus, which hr cannot.
    <div
      ref={handle}
      className="quobrix-keyframe-resize"
      role="separator"
      tabIndex={0}
      aria-orientation="horizontal"
      aria-valuemin={MIN_HEIGHT_PX}
      aria-valuenow={shownHeight}
      aria-label={translate('timeline.keyframeEditor.resize')}
      data-resize-handle=""
      onPointerDown={startDrag}
      onKeyDown={step}
    />
  )
}

function setHeight({ style }: HTMLElement, height: number): void {
  style.setProperty('--keyframe-editor-height', `${height}px`)
}
