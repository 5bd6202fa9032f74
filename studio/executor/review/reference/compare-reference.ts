/*
 * Answers a tool call that compares a frame with a reference. It finds the reference, opens every
 * asset that the comparison reads, runs it under a guard tied to those assets, and sums up the
 * result. The assets stay open until the comparison is done and are released however it ends.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import type { EditGuard } from '@/base/abort-guard'
import { openAssetReadSet } from '../../media/asset-read-set'
import { snapshotPictures, viewOfSnapshot } from '../../perception/snapshot-pictures'
import { withoutLayers } from '../../perception/solo-layers'
import { guardOf } from '../../perception/timeline-captures'
import { renderedSourceIds, visualReadSnapshot } from '../../perception/visual-snapshot'
import type { ToolResult } from '../../records'
import { compareFrame } from './compare-frame'
import { findReferenceLayer } from './compared-layers'

const WARNINGS = [
  'Positions are canvas pixels from the top-left, measured on a small local render. Moving a layer by the reported amount is edit_properties x/y plus that amount.',
]

export async function compareReference(
  call: ToolCall<'compare_reference'>,
  context: EditGuard,
): Promise<ToolResult> {
  const { frame, expectedRevision: revision, reference, itemIds } = call.args
  // Keeps the reference layer, because `compareFrame` has to find it and its place in this view.
  const view = viewOfSnapshot(visualReadSnapshot([frame]))
  const plate = reference.type === 'layer' ? findReferenceLayer(view, reference.itemId) : undefined
  // A second snapshot without the reference layer, like the picture that will be rendered; it
  // serves only to list the sources needed.
  const rendered = visualReadSnapshot([frame], (all) => (plate ? withoutLayers(all, [plate.id]) : all))
  const mediaId = reference.type === 'asset' ? reference.assetId : plate?.mediaId
  // The file of the reference is added by hand, since the render without its layer does not ask
  // for it.
  const assetIds = [...renderedSourceIds(rendered), ...(mediaId ? [mediaId] : [])]
  const assets = openAssetReadSet(call.scope, assetIds, context.signal)
  const guard = guardOf(context, assets)
  try {
    const request = { frame, reference, itemIds }
    const { comparison, report } = await compareFrame(view, request, snapshotPictures(guard).frame)
    // Rendering and decoding take time, so the guard is asked once more before any result is
    // handed out.
    guard.assertCurrent()
    const { layers, unexplained } = comparison
    const differing = layers.filter(({ status }) => status === 'differs').length
    return {
      summary: `Compared frame ${frame} with the reference: ${differing} of ${layers.length} layers differ, ${unexplained.length} uncovered differences. No pixels were shared.`,
      data: { frame, revision, report, warnings: WARNINGS },
    }
  } finally {
    assets.dispose()
  }
}
