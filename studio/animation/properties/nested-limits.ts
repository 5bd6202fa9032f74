import type { NestedList, NestedSetting } from '@quobrix/agent-core/catalogue/property-keys'

type Limits = readonly [low: number, high: number]

const PART = {
  x: [-1000, 1000],
  y: [-1000, 1000],
  width: [0, 1000],
  height: [0, 1000],
  rotation: [-3600, 3600],
}

/** What the numbers of a shape's lists and settings accept. */
const NESTED_LIMITS = {
  gradientStop: { position: [0, 100], opacity: [0, 1] },
  extraFill: { opacity: [0, 1] },
  extraStroke: {
    width: [0, 1000],
    opacity: [0, 1],
    dash: [0, 10_000],
    gap: [0, 10_000],
    dashOffset: [-100_000, 100_000],
  },
  shapeOperator: {
    amount: [-1000, 1000],
    miterLimit: [1, 100],
    radius: [0, 10_000],
    size: [0, 1000],
    ridges: [0, 100],
    angle: [-3600, 3600],
    centerX: [-1000, 1000],
    centerY: [-1000, 1000],
    detail: [1, 20],
    speed: [0, 100],
    correlation: [0, 100],
  },
  shapeBoolean: PART,
  shapeMorph: PART,
  shapeRepeater: {
    copies: [1, 100],
    offset: [-100, 100],
    positionX: [-10_000, 10_000],
    positionY: [-10_000, 10_000],
    rotation: [-3600, 3600],
    scale: [1, 1000],
    anchorX: [-10_000, 10_000],
    anchorY: [-10_000, 10_000],
    startOpacity: [0, 1],
    endOpacity: [0, 1],
  },
} as unknown as Record<NestedList | NestedSetting, Readonly<Record<string, Limits>>>

export function nestedFieldLimits(
  holder: NestedList | NestedSetting,
  field: string,
): [number, number] | null {
  const limits = NESTED_LIMITS[holder][field]
  return limits ? [...limits] : null
}
