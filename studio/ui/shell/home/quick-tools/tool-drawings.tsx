/*
 * Holds one small drawing for each quick tool and wraps the wanted one in an SVG. The shapes share
 * three looks: outlines, faint fills and fills in the accent colour. Outlines and faint fills take
 * the text colour of their surroundings, so the drawings follow the theme. `DRAWINGS` is a full
 * record over `QuickTool`, so a new tool does not compile until it has a drawing.
 */
import type { ReactNode } from 'react'
import type { QuickTool } from '@/creation/records'

/**
 * Spread first wherever it is used, so that a later `stroke` or `strokeWidth` on the same shape
 * overrides it.
 */
const line = { stroke: 'currentColor', strokeWidth: 1.5, strokeLinecap: 'round', fill: 'none' } as const
const soft = { fill: 'currentColor', opacity: 0.28 }
const lit = { fill: 'var(--accent)' }

/**
 * Draws vertical bars centred on y = 20, the middle of the frame. With x = 12 and step = 4, a
 * first height of 4 gives `M12 18v4`, from 18 to 22; the sixth, of 22, stands at x = 32 and runs
 * from 9 to 31, under the voiceover's accent line.
 */
const bars = (heights: readonly number[], x: number, step: number) =>
  heights.map((height, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the drawing never changes.
    <path key={index} {...line} d={`M${x + index * step} ${20 - height / 2}v${height}`} />
  ))

/** What comes out of each tool, in a frame of 64 by 40. */
const DRAWINGS: Record<QuickTool, ReactNode> = {
  blank: (
    <>
      <rect {...line} x="16" y="11" width="32" height="18" rx="2" strokeDasharray="3 3" opacity="0.6" />
      <path {...line} stroke="var(--accent)" d="M32 16v8M28 20h8" />
    </>
  ),
  captions: (
    <>
      <rect {...soft} x="10" y="25" width="11" height="6" rx="1.5" />
      <rect {...lit} x="23" y="25" width="17" height="6" rx="1.5" />
      <rect {...soft} x="42" y="25" width="12" height="6" rx="1.5" />
      <circle {...soft} cx="32" cy="14" r="5" />
    </>
  ),
  transcribe: (
    <>
      <path {...line} opacity="0.6" d="M12 12h40M12 20h12M42 20h10M12 28h26" />
      <rect {...lit} x="27" y="17" width="12" height="6" rx="1.5" />
    </>
  ),
  voiceover: (
    <g opacity="0.8">
      {bars([4, 10, 18, 8, 14, 22, 12, 6, 16, 10, 4], 12, 4)}
      <path {...line} stroke="var(--accent)" strokeWidth="2" d="M32 7v26" />
    </g>
  ),
  music: (
    <>
      <path {...line} opacity="0.5" d="M10 14h44M10 20h44M10 26h44" strokeWidth="1" />
      <circle {...lit} cx="24" cy="27" r="3.5" />
      <circle {...lit} cx="40" cy="24" r="3.5" />
      <path {...line} stroke="var(--accent)" d="M27.5 27V12l16-3v15" />
    </>
  ),
  avatar: (
    <>
      <circle {...soft} cx="26" cy="16" r="6" />
      <path {...soft} d="M14 34c0-7 5-10 12-10s12 3 12 10z" />
      <path {...line} stroke="var(--accent)" d="M43 13c2 2 2 5 0 7M47 10c4 4 4 9 0 13" />
    </>
  ),
}

export function ToolDrawing({ tool }: { tool: QuickTool }) {
  return (
    <svg viewBox="0 0 64 40" aria-hidden="true">
      {DRAWINGS[tool]}
    </svg>
  )
}
