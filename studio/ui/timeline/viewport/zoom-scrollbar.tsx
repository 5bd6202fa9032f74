import type { PointerEvent, ReactNode } from 'react'
import { startPointerDrag } from '@/base/pointer-drag'
import './scrollbar.css'
import type { ScrollbarDragTarget } from './scrollbar-drag'

interface ZoomScrollbarProps {
  readThumb(): { thumbLeft: number; thumbWidth: number }
  /** Hears of each change of what the thumb shows. */
  follow(listener: () => void): () => void
  /** A drag begins; what it answers takes the pixels that the pointer has gone since. */
  grasp(target: ScrollbarDragTarget): (deltaX: number) => void
  turnPage(direction: 1 | -1): void
  /** Under the thumb. */
  children?: ReactNode
}

/** The thumb scrolls and its edges zoom; a press beside it turns the page. */
export function ZoomScrollbar({ readThumb, follow, grasp, turnPage, children }: ZoomScrollbarProps) {
  const attachThumb = (thumb: HTMLElement | null) => {
    if (!thumb) return undefined
    const place = () => {
      const { thumbLeft, thumbWidth } = readThumb()
      thumb.style.width = `${thumbWidth}px`
      thumb.style.transform = `translateX(${thumbLeft}px)`
    }
    place()
    return follow(place)
  }
  const startDrag = (press: PointerEvent, target: ScrollbarDragTarget) => {
    if (press.button !== 0) return
    press.stopPropagation()
    const drag = grasp(target)
    startPointerDrag(press, {
      move: ({ clientX }) => drag(clientX - press.clientX),
    })
  }
  const pressBeside = ({ button, clientX, currentTarget }: PointerEvent<HTMLElement>) => {
    if (button !== 0) return
    const isBefore = clientX - currentTarget.getBoundingClientRect().left < readThumb().thumbLeft
    turnPage(isBefore ? -1 : 1)
  }
  return (
    <div className="quobrix-timeline-scrollbar" aria-hidden="true" onPointerDown={pressBeside}>
      {children}
      <div
        className="quobrix-scroll-thumb"
        ref={attachThumb}
        onPointerDown={(event) => startDrag(event, 'thumb')}
      >
        <span data-edge="left" onPointerDown={(event) => startDrag(event, 'left')} />
        <span data-edge="right" onPointerDown={(event) => startDrag(event, 'right')} />
      </div>
    </div>
  )
}
