/*
 * Turns a composition into one that can be rendered where the document and the media library are
 * out of reach. Addresses are resolved for the main tracks, for the nested compositions that are
 * played and for the media of 3D scenes, and fonts, mattes and alpha settings are added. The
 * result is a new object, so the caller may add to it without touching the composition that came
 * in. Because it is a snapshot, later changes in the document don't reach the export.
 */
import { lookUp } from '@/base/known-entries'
import { rebuildTracksFromItems } from '@/document/core/tracks'
import { documentPorts } from '@/document/load/ports'
import type { Composition } from '@/document/records'
import { scene3dMediaIds } from '@/document/values/scene-3d-media'
import { hdrSourceColorOf } from '@/effects/hdr-signal'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { hdrPeakOfItems } from '../frames/hdr-peak'
import { resolveTrackMedia } from '../frames/item-sources'
import { storedMattesOf } from '../frames/stored-mattes'
import type { ExportColorSpace, ExportComposition } from '../records'
import { playedCompositions } from './played-timelines'
import { holdsLightAboveWhite } from './render-settings'
import { fontsToSend } from './sent-fonts'

/** The composition with all that a worker can't look up: addresses of media, fonts and mattes. */
export async function prepareExportComposition(
  composition: ExportComposition,
  colorSpace: ExportColorSpace,
): Promise<ExportComposition> {
  const { tracks, keyframes, compositionById } = composition
  // Resolved first, since both the composition map and the mattes below use these copies.
  const played = await Promise.all(playedCompositions(composition).map(withAddresses))
  const items = tracks.flatMap((track) => track.items)
  const sceneAssets = await sceneAddresses(composition)
  // A colour space that can't hold light above white needs no peak, so the media metadata aren't
  // read for it.
  const hdrPeak = holdsLightAboveWhite(colorSpace) ? peakOf(composition) : 1
  // In the map the played copies come last and so replace the entries of the same id; compositions
  // that aren't played stay in it as they were. A peak of 1 is expressed by leaving `hdrPeak` out.
  return {
    ...composition,
    tracks: await resolveTrackMedia(tracks, { useProxy: false, keyframes }),
    compositionById: new Map([...compositionById, ...played.map((entry) => [entry.id, entry] as const)]),
    mediaAlpha: documentPorts.mediaAlphaSettings.read(),
    fonts: fontsToSend(),
    sceneAssets,
    ...(hdrPeak > 1 && { hdrPeak }),
    storedMattes: await storedMattesOf([{ fps: composition.fps, items }, ...played]),
  }
}

async function sceneAddresses(composition: ExportComposition): Promise<Map<string, string>> {
  const { tracks, scene3d, projectScene3d } = composition
  // The set drops repeats, so media used by several scenes are looked up once.
  const ids = new Set([
    ...scene3dMediaIds(
      tracks.flatMap((track) => track.items),
      scene3d,
    ),
    ...scene3dMediaIds([], projectScene3d),
    ...playedCompositions(composition).flatMap((played) => scene3dMediaIds(played.items, played.scene3d)),
  ])
  const addresses = [...ids].map(async (id) => [id, await documentPorts.resolveMediaUrl(id)] as const)
  // Media without an address are left out of the map, so a reader must expect a missing id.
  return new Map((await Promise.all(addresses)).flatMap(([id, src]) => (src ? [[id, src] as const] : [])))
}

function peakOf({ tracks, compositionById }: ExportComposition): number {
  // The nested compositions are handed over beside the main items, so that a bright source inside
  // one can count as well.
  const items = tracks.flatMap((track) => track.items)
  return hdrPeakOfItems(items, compositionById, (id) =>
    hdrSourceColorOf(getMediaMetadataById(id)?.sourceColor ?? {}),
  )
}

/** A stored composition has its items beside its tracks, in their order. */
async function withAddresses(composition: Composition): Promise<Composition> {
  const { items, tracks, keyframes } = composition
  // Media are resolved by track, so the items are sorted into tracks first, and full media are
  // used instead of proxies.
  const resolved = await resolveTrackMedia(rebuildTracksFromItems(items, tracks), {
    useProxy: false,
    keyframes,
  })
  const itemById = new Map(resolved.flatMap((track) => track.items).map((item) => [item.id, item]))
  // Goes through the stored list once more, since the order by tracks may differ from it.
  return { ...composition, items: items.map((item) => lookUp(itemById, item.id)) }
}
