import type { CSSProperties } from 'react'
import './motion-strip.css'
import type { SavedMotionPicture } from './saved-motion'

/** A small square that moves as a saved animation does while its tile is active. */
export function MotionStrip({ motion, angle = 0, active }: SavedMotionPicture & { active: boolean }) {
  return (
    <span
      className="quobrix-motion-strip"
      data-motion={motion}
      data-active={active || undefined}
      style={{ '--mp-angle': `${angle}deg` } as CSSProperties}
    >
      <b />
    </span>
  )
}
