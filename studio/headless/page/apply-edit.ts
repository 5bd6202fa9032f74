import type { EngineEdit } from '../lib/contract'
import { addClip, addItem, addText } from './adding-edits'
import { applyCaptionStyleOp } from './caption-edits'
import {
  addLayerEffect,
  addLayerKeyframe,
  moveLayer,
  parentLayer,
  removeLayerEffect,
  removeLayerKeyframes,
  removeLayers,
  setLayerTransform,
  splitLayer,
  trimLayer,
  updateLayer,
} from './layer-edits'
import { addTrack, moveTrack } from './track-edits'
import { addLayerTransition, removeTransition, updateLayerTransition } from './transition-edits'

/** Runs an edit on the open timeline, and tells what came of it. Whatever can't be done as asked throws a sentence. */
export function applyEdit(edit: EngineEdit): object {
  switch (edit.op) {
    case 'addText':
      return addText(edit)
    case 'addItem':
      return addItem(edit)
    case 'addClip':
      return addClip(edit)
    case 'updateItem':
      return updateLayer(edit)
    case 'moveItem':
      return moveLayer(edit)
    case 'removeItems':
      return removeLayers(edit)
    case 'split':
      return splitLayer(edit)
    case 'trimStart':
    case 'trimEnd':
      return trimLayer(edit)
    case 'setTransform':
      return setLayerTransform(edit)
    case 'setTransformParent':
      return parentLayer(edit)
    case 'addEffect':
      return addLayerEffect(edit)
    case 'removeEffect':
      return removeLayerEffect(edit)
    case 'addKeyframe':
      return addLayerKeyframe(edit)
    case 'removeKeyframes':
      return removeLayerKeyframes(edit)
    case 'addTransition':
      return addLayerTransition(edit)
    case 'updateTransition':
      return updateLayerTransition(edit)
    case 'removeTransition':
      return removeTransition(edit)
    case 'addTrack':
      return addTrack(edit)
    case 'moveTrack':
      return moveTrack(edit)
    case 'setCaptionStyle':
      return applyCaptionStyleOp(edit)
  }
}
