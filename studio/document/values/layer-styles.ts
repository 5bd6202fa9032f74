import type { LayerStyles } from '../records'

/** The styles that show; null when the layer has none. */
export function activeLayerStyles(styles: LayerStyles | undefined): LayerStyles | null {
  if (!styles) return null
  const shown = Object.entries(styles).filter(([name, style]) => {
    if (name === 'knockout' || name === 'backgroundBlur' || style === undefined) return false
    return typeof style === 'object' ? style.enabled !== false : style !== 1
  })
  return shown.length > 0 ? Object.fromEntries(shown) : null
}

/** Of styles that show: the layer itself keeps its colours. */
export function liesAround({ dropShadow, outerGlow, stroke, ...others }: LayerStyles): boolean {
  return (stroke?.position ?? 'outside') === 'outside' && Object.keys(others).length === 0
}

/** A dissolve that dances looks different at every frame. */
export function stylesVaryEachFrame({
  colorOverlay,
  gradientOverlay,
  patternOverlay,
  satin,
  bevel,
}: LayerStyles): boolean {
  const modes = [
    ...[colorOverlay, gradientOverlay, patternOverlay, satin].map((style) => style?.blendMode),
    ...[bevel?.highlightMode, bevel?.shadowMode],
  ]
  return modes.includes('dancing-dissolve')
}
