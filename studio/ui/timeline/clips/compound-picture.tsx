/*
 * Draws the tiles of the one medium that stands for a compound clip, and nothing when its
 * composition is missing or has no visual medium.
 */
import { useMemo } from 'react'
import { useStore } from '@/base/use-store'
import { describeCompoundSources } from '@/document/compositions/nested-timing'
import { CompositionsStore } from '@/document/core/compositions-store'
import { PictureTiles } from './picture-tiles'

/** What a compound clip shows first stands for all of it. */
export function CompoundPicture({ compositionId }: { compositionId: string }) {
  const compositionById = useStore(CompositionsStore, (state) => state.compositionById)
  const composition = compositionById.get(compositionId)
  // Depends on the whole map, since the description is given it too: a new map recomputes this
  // even if this composition stayed the same.
  const mediaId = useMemo(() => {
    if (!composition) return undefined
    const { items, tracks, fps } = composition
    return describeCompoundSources(items, tracks, fps, new Map(), compositionById).visualMediaId
  }, [composition, compositionById])
  return mediaId ? <PictureTiles mediaId={mediaId} /> : null
}
