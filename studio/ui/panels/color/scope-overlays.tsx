/*
 * Lays labels and guide lines over the scopes: percent levels or byte limits for the upright ones,
 * a round grid with colour targets for the vectorscope. Places are given in percent or in units of
 * a 100 by 100 view box, so the overlays scale along without measuring anything. The targets are
 * computed once, when the module loads, with the sRGB weights that the histogram uses too.
 */
import { useTranslate } from '@/ui/kit/use-translate'
import { RED_AND_BLUE_LUMA, SCOPE_LEVELS } from './luma-histogram'
import './scope-overlays.css'

/**
 * The centres of three equal columns, at 1/6, 1/2 and 5/6 of the width.
 */
const THIRDS = [
  { label: 'R', left: 16.666 },
  { label: 'G', left: 50 },
  { label: 'B', left: 83.333 },
] as const

/** Over a waveform, a parade or a histogram. The histogram draws its own levels, under its bars. */
export function LevelOverlay({
  parade = false,
  histogram = false,
}: {
  parade?: boolean
  histogram?: boolean
}) {
  return (
    <div className="quobrix-scope-levels" aria-hidden="true">
      {!histogram &&
        SCOPE_LEVELS.map((level) => (
          <i key={level} style={{ top: `${100 - level}%` }}>
            {level}
          </i>
        ))}
      {histogram && (
        <>
          <b data-corner="start">0</b>
          <b data-corner="end">255</b>
        </>
      )}
      {parade && (
        <>
          <hr style={{ left: `${100 / 3}%` }} />
          <hr style={{ left: `${200 / 3}%` }} />
          {THIRDS.map(({ label, left }) => (
            <b key={label} data-channel={label} style={{ left: `${left}%` }}>
              {label}
            </b>
          ))}
        </>
      )}
    </div>
  )
}

const SKIN_ANGLE = (123 * Math.PI) / 180
/**
 * On the outer circle, about (23.9, 9.7). The sine is subtracted because y grows downwards in SVG.
 */
const SKIN_END = { x: 50 + 48 * Math.cos(SKIN_ANGLE), y: 50 - 48 * Math.sin(SKIN_ANGLE) }
const LABEL_DISTANCE = 6
/**
 * Text is placed by its baseline, so it is moved down a little to sit level with its point.
 */
const LABEL_DROP = 1.4

/** Where the bars of a 75 % colour chart lie. */
const TARGETS = [
  targetOf('R', 1, 0, 0),
  targetOf('Yl', 1, 1, 0),
  targetOf('G', 0, 1, 0),
  targetOf('Cy', 0, 1, 1),
  targetOf('B', 0, 0, 1),
  targetOf('Mg', 1, 0, 1),
]

/** Over a vectorscope. */
export function VectorscopeOverlay() {
  const translate = useTranslate()
  return (
    <svg className="quobrix-vectorscope" viewBox="0 0 100 100" aria-hidden="true">
      <path d="M50 2V98M2 50H98" />
      <circle cx="50" cy="50" r="48" />
      <circle cx="50" cy="50" r="24" />
      <line x1="50" y1="50" x2={SKIN_END.x} y2={SKIN_END.y} />
      <text data-skin="" x={SKIN_END.x} y={SKIN_END.y}>
        {translate('editor.colorPanel.scopes.skin')}
      </text>
      {TARGETS.map(({ label, x, y }) => {
        const distance = Math.hypot(x - 50, y - 50)
        // Moves the label 6 units further out on the same ray: a target 30 units from the centre
        // gets 36 / 30 = 1.2. The distance is not 0, as no target is a grey.
        const reach = 1 + LABEL_DISTANCE / distance
        return (
          <g key={label}>
            <rect x={x - 2} y={y - 2} width="4" height="4" />
            <text x={50 + (x - 50) * reach} y={50 + (y - 50) * reach + LABEL_DROP}>
              {label}
            </text>
          </g>
        )
      })}
    </svg>
  )
}

/**
 * Has to be a hoisted function declaration, since TARGETS calls it further up while the module
 * loads.
 */
function targetOf(label: string, ...[red, green, blue]: [number, number, number]) {
  const weights = RED_AND_BLUE_LUMA.srgb
  const luma = weights.red * red + (1 - weights.red - weights.blue) * green + weights.blue * blue
  const across = (blue - luma) / (2 * (1 - weights.blue))
  const up = (red - luma) / (2 * (1 - weights.red))
  // Both differences lie between −0.5 and 0.5, and 75 is the full 100 units at 75 %. Red has a
  // luma of 0.2126, so it goes −0.115 across and 0.5 up, to about (41.4, 12.5).
  return { label, x: 50 + 75 * across, y: 50 - 75 * up }
}
