import type { Scene3DSettings, TimelineItem } from '../records'

/** The media that a 3D scene is made of: models, the pictures on them, and panoramas. */
export function scene3dMediaIds(
  items: readonly TimelineItem[],
  { environment }: Scene3DSettings = {},
): string[] {
  const ids = items.flatMap((item) => {
    if (item.type === 'light') return item.light.environment?.assetId
    if (item.type !== 'model') return undefined
    return [
      item.source.kind === 'gltf' ? item.source.mediaId : undefined,
      item.model?.surface?.textureMediaId,
    ]
  })
  const around = environment?.source.kind === 'asset' ? environment.source.mediaId : undefined
  return [...new Set([...ids, around].filter((id) => id !== undefined))]
}
