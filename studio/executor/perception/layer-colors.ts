import type { TimelineItem } from '@/document/records'
import { colourAlpha } from './css-colour'

const COLOR_FIELDS = ['color', 'fillColor', 'strokeColor', 'backgroundColor'] as const

/** The colours that a layer itself is drawn with, as `#rrggbb`, each once. */
export function layerColors(item: TimelineItem): string[] {
  const fields = item as Partial<Record<(typeof COLOR_FIELDS)[number], string>>
  const stops = item.gradientStops?.map(({ color }) => color) ?? []
  const values = Object.values(item.values ?? {}).filter((value) => typeof value === 'string')
  const spans = item.textSpans ?? []
  const fills = item.fillEnabled === false ? [] : stops
  const texts = [...COLOR_FIELDS.map((field) => fields[field]), ...fills, ...spans.map(({ color }) => color)]
  return [...new Set([...texts, ...values].flatMap((text) => plainColor(text) ?? []))]
}

/** As `#rrggbb`; nothing for another text or a colour that doesn't show. */
function plainColor(text: string | undefined): string | null {
  const hex = /^#([\da-f]{6})(?:[\da-f]{2})?$/i.exec(text ?? '')?.[1]
  return hex && colourAlpha(text) > 0 ? `#${hex.toLowerCase()}` : null
}
