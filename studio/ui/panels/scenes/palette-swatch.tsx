/*
 * Offers colours of the footage as toggle buttons that narrow the scenes. The clusters are
 * computed from the media library, for one scope or without any, while the picked one belongs to
 * the parent and comes back as a prop. A press reports the cluster, or null when it was already
 * picked. The hex colour serves as a cluster's identity in keys, labels and comparisons.
 */
import { useMemo } from 'react'
import { formatHexColor, rgbOfLab } from '@/base/color'
import { useStore } from '@/base/use-store'
import type { PaletteCluster } from '@/local-ai/search/palette-clusters'
import { mediaPaletteClusters } from '@/local-ai/search/scene-browser'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { labTriple } from '@/storage/library/scene-search'
import { useTranslate } from '@/ui/kit/use-translate'

const SWATCHES = 8

interface PaletteSwatchesProps {
  /**
   * Null sets no limit and is passed on as undefined.
   */
  scope: string | null
  picked: PaletteCluster | null
  onPick(cluster: PaletteCluster | null): void
}

/** The colours that the footage is made of. */
export function PaletteSwatches({ scope, picked, onPick }: PaletteSwatchesProps) {
  const translate = useTranslate()
  // Not handed to the computation, which looks up the media itself. The subscription is what makes
  // the clusters follow changes in the library.
  const media = useStore(MediaLibraryStore, (state) => state.mediaItems)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the clusters are those of the library as it is.
  const clusters = useMemo(() => mediaPaletteClusters(scope ?? undefined, SWATCHES), [media, scope])
  // Compared by colour and not by reference, because a new computation can bring new objects for
  // the same colours and the pick would be lost.
  const isPicked = (cluster: PaletteCluster) => picked !== null && colorOf(cluster) === colorOf(picked)
  return (
    <span className="quobrix-scene-swatches">
      {clusters.map((cluster) => (
        <PaletteSwatch
          key={colorOf(cluster)}
          cluster={cluster}
          active={isPicked(cluster)}
          label={translate('sceneBrowser.swatch')}
          onPick={() => onPick(isPicked(cluster) ? null : cluster)}
        />
      ))}
    </span>
  )
}

interface PaletteSwatchProps {
  cluster: PaletteCluster
  active: boolean
  /**
   * The same for all swatches; the hex colour is added to it so that a screen reader can tell them
   * apart.
   */
  label: string
  onPick(cluster: PaletteCluster): void
}

function PaletteSwatch({ cluster, active, label, onPick }: PaletteSwatchProps) {
  return (
    <button
      type="button"
      className="quobrix-palette-swatch"
      aria-label={`${label}: ${colorOf(cluster)}`}
      aria-pressed={active}
      data-tooltip={label}
      style={{ color: colorOf(cluster) }}
      onClick={() => onPick(cluster)}
    />
  )
}

function colorOf(cluster: PaletteCluster): string {
  return formatHexColor(rgbOfLab(labTriple(cluster)))
}
