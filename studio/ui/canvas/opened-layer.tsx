/*
 * Chooses the editor for the layer that is open on the canvas, and decides how a layer gets
 * opened. An editing record from the store goes in, and its kind picks the component that is
 * drawn; each editor receives the same frame and view. openLayer writes such a record for paths
 * and graphics, and openedLayerIdOf reads the layer's id back out of one.
 */
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import type { TimelineItem } from '@/document/records'
import { type CanvasEditing, CanvasEditingStore } from './canvas-editing-store'
import { CornerPinEditor } from './corner-pin-editor'
import type { GizmoScene } from './gizmo-scene'
import { GraphicPartEditor } from './graphic-part-editor'
import { HandShapedEffect } from './hand-shaped-effect'
import type { GizmoStage } from './layer-drags'
import type { OverlayView } from './overlay-mapping'
import { PathEditor } from './path-editor'
import { PuppetEditor } from './puppet-editor'

interface OpenedLayerProps {
  editing: CanvasEditing
  item: TimelineItem
  gizmoScene: GizmoScene | null
  /** Of the timeline. */
  frame: number
  view: OverlayView
  /**
   * A function, so the stage is fetched when a drag begins and not on each render.
   */
  openStage(): GizmoStage
}

/** What a layer is made of, while it is edited on the canvas; the layers themselves rest. */
export function OpenedLayer({ editing, item, gizmoScene, frame, view, openStage }: OpenedLayerProps) {
  const openView = () => openStage().view
  const place = { frame, view }
  switch (editing.kind) {
    case 'graphicPart':
      // The record holds only an id, so the type of the item is checked here; any other type draws
      // nothing.
      return item.type === 'graphic' ? (
        <GraphicPartEditor item={item} partId={editing.partId} {...place} openView={openView} />
      ) : null
    case 'puppet':
      return <PuppetEditor item={item} {...place} openView={openView} />
    case 'cornerPin':
      return <CornerPinEditor item={item} gizmoScene={gizmoScene} {...place} openView={openView} />
    case 'effect':
      return <HandShapedEffect item={item} effectId={editing.effectId} {...place} openView={openView} />
    default: {
      // Kinds without a case of their own share the path editor, and only a mask brings an id. As
      // the key, that id remounts the editor when another mask is opened, so a half-done drag or
      // marquee is not carried over.
      const maskId = editing.kind === 'mask' ? editing.maskId : undefined
      return (
        <PathEditor
          key={maskId}
          item={item}
          maskId={maskId}
          gizmoScene={gizmoScene}
          {...place}
          openStage={openStage}
        />
      )
    }
  }
}

/** Null while no layer is open. */
export function openedLayerIdOf(editing: CanvasEditing | null): string | null {
  // A null record has no kind and falls to the default, as does a kind that is not listed, such as
  // the pen, which has no layer yet.
  switch (editing?.kind) {
    case 'path':
    case 'textPath':
    case 'puppet':
    case 'cornerPin':
    case 'graphicPart':
    case 'mask':
    case 'effect':
      return editing.itemId
    default:
      return null
  }
}

/** Opens a layer that is made of more than its box. */
export function openLayer(item: TimelineItem): void {
  const { startEditing } = CanvasEditingStore.getState()
  const { id: itemId } = item
  // Comes before the lock check, so a composition on a locked track can still be entered.
  if (item.compositionId) CompositionNavigationStore.getState().enterComposition(item.compositionId)
  if (isTrackLocked(item.trackId)) return
  if (item.type === 'shape' && item.shapeType === 'path') startEditing({ kind: 'path', itemId })
  // No part is chosen at first; a graphic without a scene is not opened.
  if (item.type === 'graphic' && item.scene) startEditing({ kind: 'graphicPart', itemId, partId: null })
}
