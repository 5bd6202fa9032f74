import { type ReactNode, useState } from 'react'
import { startPointerDrag } from '@/base/pointer-drag'
import { useElement } from '@/base/use-element'
import type { GradientStop } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import './gradient-editor.css'
import {
  addGradientStop,
  changeGradientStop,
  type GradientChange,
  removeGradientStop,
} from './gradient-stops'

interface GradientEditorProps {
  /** Of the first layer. */
  stops: readonly GradientStop[]
  onPreview(change: GradientChange): void
  onCommit(change: GradientChange): void
  onCancel(): void
  /** Answers whether the place of a stop is keyed, and keys it then. */
  keyPosition?(index: number, position: number): boolean
  /** Keys may hold the stops in their order. A stop that is only moved may go where it keeps its index. */
  refusesNewOrder?(change: GradientChange, index?: number): boolean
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
  const commit = (change: GradientChange) => {
    onCommit(change)
    setChosen(change(stops).index)
  }
  const add = (position: number) => {
    const change: GradientChange = (list) => addGradientStop(list, position)
    if (!refusesNewOrder?.(change)) commit(change)
  }
  const remove = (at: number) => {
    const change: GradientChange = (list) => removeGradientStop(list, at)
    if (!refusesNewOrder?.(change)) commit(change)
  }
  const move = (at: number, position: number) => {
    if (keyPosition?.(at, position)) return
    const change: GradientChange = (list) => changeGradientStop(list, at, { position })
    if (refusesNewOrder?.(change, at)) return onCancel()
    commit(change)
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
          if (event.target === bar.current) add(positionAt(event.clientX))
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
              startPointerDrag(press, {
                threshold: 2,
                holder: press.currentTarget,
                move({ clientX }) {
                  target = positionAt(clientX)
                  onPreview((list) => changeGradientStop(list, at, { position: target }, true))
                },
                end: () => move(at, target),
                cancel: onCancel,
              })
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
