import { type ReactNode, useState } from 'react'
import { useElement } from '@/base/use-element'
import type { GradientStop } from '@/document/records'
import { startPointerDrag } from '@/ui/kit/pointer-drag'
import { useTranslate } from '@/ui/kit/use-translate'
import './gradient-editor.css'
import { changeGradientStop, gradientStopAt } from './gradient-stops'

const MOST_STOPS = 32
const FEWEST_STOPS = 2

interface GradientEditorProps {
  stops: readonly GradientStop[]
  onPreview(stops: GradientStop[]): void
  onCommit(stops: GradientStop[]): void
  onCancel(): void
  /** Answers whether the place of a stop is keyed, and keys it then. */
  keyPosition?(index: number, position: number): boolean
  /** Keys may hold the stops in their order. */
  refusesNewOrder?(): boolean
  /** The values of the stop that is chosen. */
  stopRows(index: number): ReactNode
}

/** A click on the bar adds a stop; stops are dragged, and taken away with Delete. */
export function GradientEditor(props: GradientEditorProps) {
  const { stops, onPreview, onCommit, onCancel, keyPosition, refusesNewOrder, stopRows } = props
  const translate = useTranslate()
  const bar = useElement<HTMLDivElement>()
  const [chosen, setChosen] = useState(0)
  const index = Math.min(chosen, stops.length - 1)

  const positionAt = (clientX: number) => {
    const { left, width } = bar.current.getBoundingClientRect()
    return Math.max(0, Math.min(100, Math.round(((clientX - left) / width) * 100)))
  }
  const add = (position: number) => {
    if (refusesNewOrder?.()) return
    const next = [...stops, gradientStopAt(stops, position)].sort((a, b) => a.position - b.position)
    onCommit(next)
    setChosen(next.findLastIndex((stop) => stop.position === position))
  }
  const remove = (at: number) => {
    if (stops.length > FEWEST_STOPS && !refusesNewOrder?.())
      onCommit(stops.filter((_, other) => other !== at))
  }
  const move = (at: number, position: number) => {
    if (keyPosition?.(at, position)) return
    const changed = changeGradientStop(stops, at, { position })
    if (changed.index !== at && refusesNewOrder?.()) return onCancel()
    onCommit(changed.stops)
    setChosen(changed.index)
  }

  const colors = stops.map(({ color, position, opacity = 1 }) => {
    const shown = `color-mix(in srgb, ${color} ${opacity * 100}%, transparent)`
    return `${shown} ${position}%`
  })
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its stops are the controls. */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard works on the stops. */}
      <div
        ref={bar}
        className="quobrix-gradient-bar"
        style={{ backgroundImage: `linear-gradient(to right, ${colors.join(', ')})` }}
        onClick={(event) => {
          if (event.target === bar.current && stops.length < MOST_STOPS) add(positionAt(event.clientX))
        }}
      >
        {stops.map(({ position, color }, at) => (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: a stop is known by its place.
            key={at}
            type="button"
            className="quobrix-gradient-stop"
            aria-label={translate('editor.shapePaints.stop', { number: at + 1 })}
            aria-pressed={at === index}
            style={{ insetInlineStart: `${position}%`, background: color }}
            onPointerDown={(press) => {
              setChosen(at)
              let target = position
              startPointerDrag(
                press,
                {
                  move({ clientX }) {
                    target = positionAt(clientX)
                    onPreview(changeGradientStop(stops, at, { position: target }, true).stops)
                  },
                  end: () => move(at, target),
                  cancel: onCancel,
                },
                2,
              )
            }}
            onKeyDown={(event) => {
              const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
              if (!step && event.key !== 'Delete' && event.key !== 'Backspace') return
              event.preventDefault()
              event.stopPropagation()
              if (step) move(at, Math.max(0, Math.min(100, position + step)))
              else remove(at)
            }}
          />
        ))}
      </div>
      {stopRows(index)}
    </>
  )
}
