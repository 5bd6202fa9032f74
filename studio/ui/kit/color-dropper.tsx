import { type CSSProperties, type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { context2D } from '@/base/canvas-pool'
import { useElement } from '@/base/use-element'
import './color-dropper.css'
import { type ColorSample, LOUPE_SIDE, type PictureElement, pickColorAtPointer } from './color-sampling'

interface ColorDropperProps {
  onPick(hex: string): void
  /** Pressed where no picture is. */
  onMiss(): void
  /** Escape. */
  onCancel(): void
}

interface Found {
  sample: ColorSample
  x: number
  y: number
}

export function isPreviewShown(): boolean {
  return document.querySelector('[data-preview-screen]')?.checkVisibility() ?? false
}

/** Lies over the whole page; over a picture a loupe shows its pixels, and a press takes the one in the middle. */
export function ColorDropper({ onPick, onMiss, onCancel }: ColorDropperProps) {
  const [found, setFound] = useState<Found | null>(null)
  const cancel = useRef(onCancel)
  cancel.current = onCancel

  useEffect(() => {
    const endByKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      event.preventDefault()
      event.stopPropagation()
      cancel.current()
    }
    window.addEventListener('keydown', endByKey, { capture: true })
    return () => window.removeEventListener('keydown', endByKey, { capture: true })
  }, [])

  const follow = (event: MouseEvent) => {
    const sample = samplePicture(event)
    setFound(sample && { sample, x: event.clientX, y: event.clientY })
  }
  const take = (event: MouseEvent) => {
    const sample = samplePicture(event)
    if (sample) onPick(sample.hex)
    else onMiss()
  }
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: without a pointer the colour's field takes its digits
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      data-slot="color-dropper"
      data-found={found ? '' : undefined}
      // The focus stays on the button that it began with.
      onMouseDown={(event) => event.preventDefault()}
      onPointerMove={follow}
      onPointerLeave={() => setFound(null)}
      onClick={take}
    >
      {found && <Loupe {...found} />}
    </div>,
    document.body,
  )
}

function Loupe({ sample, x, y }: Found) {
  const canvas = useElement<HTMLCanvasElement>()
  const { hex, loupe } = sample
  useLayoutEffect(() => {
    const pixels = new ImageData(new Uint8ClampedArray(loupe.data), LOUPE_SIDE)
    context2D(canvas.current).putImageData(pixels, 0, 0)
  }, [loupe])
  const place = { '--x': `${x}px`, '--y': `${y}px`, '--column': loupe.rx, '--row': loupe.ry, '--color': hex }
  return (
    <div data-slot="color-loupe" style={place as CSSProperties}>
      <canvas ref={canvas} width={LOUPE_SIDE} height={LOUPE_SIDE} />
      <output>{hex}</output>
    </div>
  )
}

/** What a menu or a dialog covers is not there to be picked. */
function samplePicture(pointer: { clientX: number; clientY: number }): ColorSample | null {
  for (const element of document.elementsFromPoint(pointer.clientX, pointer.clientY)) {
    if (element.closest('.quobrix-floating')) return null
    const sample = isPicture(element) ? pickColorAtPointer(element, pointer) : null
    if (sample) return sample
  }
  return null
}

function isPicture(element: Element): element is PictureElement {
  return element.matches('canvas, img, video')
}
