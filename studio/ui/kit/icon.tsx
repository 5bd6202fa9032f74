/*
 * Makes icon components out of lists of SVG elements. createIcon works out the tint once for an
 * icon and keeps the finished React elements for each look, so that all uses of the icon share
 * them. IconDrawing settles the defaults and the effective stroke width, asks for the elements of
 * that look and puts them in an svg, which takes the remaining props. ProductMark is a plain span
 * and uses none of this.
 */
import { type ComponentProps, createElement, type FunctionComponent, type ReactNode } from 'react'
import './icon.css'
import { iconShapes } from './icon-shapes'

export type IconElement = readonly [
  tag: string,
  attributes: Readonly<Record<string, string | number | undefined>>,
]

/** What an icon is drawn of, in a box of 24 by 24 units. */
export type IconDefinition = readonly IconElement[]

interface IconProps extends Omit<ComponentProps<'svg'>, 'strokeWidth'> {
  /** `duotone` lays a tint under the icon's closed shapes. */
  tone?: 'line' | 'duotone'
  strokeWidth?: number
  /** The stroke keeps its width on the screen at any size. */
  absoluteStrokeWidth?: boolean
  size?: number
}

export type IconComponent = FunctionComponent<IconProps>

const STROKE_WIDTH = 1.75
const TINT_OPACITY = 0.18
/** Small details stay without a tint: shapes below this share of the largest one. */
const TINTED_SHARE = 0.25

export function createIcon(
  definition: IconDefinition,
  displayName: string,
  { tint = true }: { tint?: boolean } = {},
): IconComponent {
  const tintElement = tint ? makeTintElement(definition) : null
  // Keyed by stroke width and tone, and kept as long as the icon. With absoluteStrokeWidth, a new
  // size can mean a new width and so a new entry.
  const elementsByLook = new Map<string, ReactNode[]>()

  const elementsFor = (strokeWidth: number, tone: IconProps['tone']): ReactNode[] => {
    const look = `${strokeWidth} ${tone}`
    let elements = elementsByLook.get(look)
    if (!elements) {
      const stroked = definition.map(([tag, attributes]): IconElement => {
        // An element with a stroke of its own gets the width set directly; the others are left to
        // inherit from the svg.
        return [tag, 'stroke' in attributes ? { ...attributes, strokeWidth } : attributes]
      })
      // SVG paints in order, so the tint goes first and the lines stay on top.
      const drawn = tone === 'duotone' && tintElement ? [tintElement, ...stroked] : stroked
      elements = drawn.map(([tag, attributes], index) => createElement(tag, { ...attributes, key: index }))
      elementsByLook.set(look, elements)
    }
    return elements
  }

  return Object.assign((props: IconProps) => <IconDrawing elementsFor={elementsFor} {...props} />, {
    displayName,
  })
}

function IconDrawing({
  elementsFor,
  tone = 'line',
  strokeWidth = STROKE_WIDTH,
  absoluteStrokeWidth = false,
  size = 24,
  ...rest
}: IconProps & { elementsFor(strokeWidth: number, tone: IconProps['tone']): ReactNode[] }) {
  // At size 48, a width of 1.75 becomes 0.875 units, which the viewBox scales back to 1.75 pixels.
  const effectiveWidth = absoluteStrokeWidth ? (strokeWidth * 24) / size : strokeWidth
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={effectiveWidth}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      {...rest}
    >
      {elementsFor(effectiveWidth, tone)}
    </svg>
  )
}

function makeTintElement(definition: IconDefinition): IconElement | null {
  const shapes = definition.flatMap(iconShapes)
  // Without the 0, an icon that has no shapes would give -Infinity.
  const largest = Math.max(0, ...shapes.map((shape) => shape.area))
  const tinted = shapes.filter((shape) => shape.area > 0 && shape.area >= largest * TINTED_SHARE)
  if (tinted.length === 0) return null
  // One path for all shapes, so that the tint isn't laid twice where they overlap.
  const d = tinted.map((shape) => shape.d).join(' ')
  return ['path', { d, fill: 'currentColor', fillOpacity: TINT_OPACITY, strokeWidth: 0 }]
}

/** The product's sign in the colour of the text around it. */
export function ProductMark({ label, ...rest }: ComponentProps<'span'> & { label?: string }) {
  // Without a label, or with an empty one, the sign is hidden from screen readers.
  const meaning = label ? { role: 'img', 'aria-label': label } : { 'aria-hidden': true }
  return <span data-slot="product-mark" {...meaning} {...rest} />
}
