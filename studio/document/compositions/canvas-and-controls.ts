/*
 * Edits the canvas of the project and of single compositions, a composition's 3D scene and its
 * list of controls. Apart from the 3D scene, which is written as given, an edit that would change
 * nothing returns before any history step. Inside a command the record is written first, then
 * whatever follows from it: the live frame rate, the canvases of sequence tabs, the in and out
 * points, the layout. An open composition has its rate and points in the live stores too, so those
 * need a write of their own.
 */
import { newId } from '@/base/ids'
import { CompositionsStore } from '../core/compositions-store'
import { runHistoryCommand } from '../core/history'
import type { StepName } from '../core/history-labels'
import { MarkersStore } from '../core/markers-store'
import { CompositionNavigationStore, TopLevelSequencesStore } from '../core/navigation-store'
import { patchRecord } from '../core/patch-record'
import { CurrentProjectStore } from '../core/project-store'
import { useTimelineStore } from '../core/timeline-store'
import type {
  Composition,
  CompositionCanvas,
  CompositionControl,
  ProjectMetadata,
  Scene3DSettings,
} from '../records'
import { checkCanvas } from '../values/canvas-rules'
import { allCompositions } from './compositions'
import { controlKindOf } from './control-values'

interface CanvasSize {
  width: number
  height: number
}

/** The project's canvas, which sequence tabs share. Size and rate change only while the main timeline is open. */
export function updateProjectMetadata(patch: Partial<ProjectMetadata>): boolean {
  const project = CurrentProjectStore.getState().currentProject
  if (!project) return false
  const { metadata } = project
  const next = patchRecord(metadata, patch)
  // The check takes the merged metadata, so a patch of the width alone is judged together with the
  // stored height. The first half relies on patchRecord handing back the same object when the
  // patch has no effect.
  if (next === metadata || checkCanvas(next)) return false
  const isResized =
    next.width !== metadata.width || next.height !== metadata.height || next.fps !== metadata.fps
  // setFps below acts on the open timeline, which here would be a composition and not the main
  // one. A new background has no such effect and passes.
  if (isResized && CompositionNavigationStore.getState().activeCompositionId !== null) return false
  // One command holds the metadata, the live rate and the tabs' canvases, so a single undo brings
  // them back together.
  runHistoryCommand(
    'UPDATE_PROJECT_METADATA',
    () => {
      CurrentProjectStore.getState().updateProject({ metadata: next, updatedAt: Date.now() })
      if (next.fps !== metadata.fps) useTimelineStore.getState().setFps(next.fps)
      syncTopLevelSequenceCanvas(next)
    },
    { fields: Object.keys(patch) },
  )
  return true
}

/** The composition's own 3D scene, in place of what it had. */
export function setCompositionScene3d(compositionId: string, scene3d: Scene3DSettings | undefined): void {
  runHistoryCommand(
    'SET_COMPOSITION_SCENE_3D',
    () => CompositionsStore.getState().updateComposition(compositionId, { scene3d }),
    { compositionId },
  )
}

/** Only of a 2D composition. `relayout` moves the layers of an open one along with its size. */
export function setCompositionCanvasSettings(
  compositionId: string,
  settings: Partial<Omit<CompositionCanvas, 'scene3d'>>,
  relayout?: (from: CanvasSize, to: CanvasSize) => void,
): void {
  const composition = CompositionsStore.getState().getComposition(compositionId)
  if (composition?.editorKind !== 'composite-2d') return
  const next = patchRecord<Composition>(composition, settings)
  if (next === composition) return
  runHistoryCommand(
    'SET_COMPOSITION_CANVAS_SETTINGS',
    () => {
      CompositionsStore.getState().updateComposition(compositionId, settings)
      const isOpen = CompositionNavigationStore.getState().activeCompositionId === compositionId
      // Updating the record does not reach the live timeline, so an open composition needs its
      // rate set there too.
      if (isOpen && next.fps !== composition.fps) useTimelineStore.getState().setFps(next.fps)
      if (next.durationInFrames < composition.durationInFrames) {
        clampCompositionInOut(compositionId, next.durationInFrames)
      }
      const isResized = next.width !== composition.width || next.height !== composition.height
      // Last, so that the layers move when the record already has its new size.
      if (isOpen && isResized) relayout?.(composition, next)
    },
    { compositionId, fields: Object.keys(settings) },
  )
}

/** Holds the two points inside a new length; nothing while one of them is unset. */
function clampCompositionInOut(compositionId: string, length: number): void {
  const isOpen = CompositionNavigationStore.getState().activeCompositionId === compositionId
  // While the composition is open, the markers store has the points that count; the record may lag
  // behind.
  const holder = isOpen ? MarkersStore.getState() : CompositionsStore.getState().getComposition(compositionId)
  const { inPoint, outPoint } = holder ?? {}
  if (typeof inPoint !== 'number' || typeof outPoint !== 'number') return
  if (inPoint <= length && outPoint <= length) return
  // The in point stops on the last frame and the out point on the end itself. With 100 and 200 cut
  // to 80 frames they become 79 and 80; the inner Math.max keeps the in point from going to -1 at
  // length 0.
  const clamped = {
    inPoint: Math.min(inPoint, Math.max(0, length - 1)),
    outPoint: Math.min(outPoint, length),
  }
  if (isOpen) MarkersStore.getState().setInOutPoints(clamped.inPoint, clamped.outPoint)
  else CompositionsStore.getState().updateComposition(compositionId, clamped)
}

/** Undefined when the property has a control already or cannot take one. */
export function addCompositionControl(
  compositionId: string,
  control: Omit<CompositionControl, 'id'>,
): string | undefined {
  // Looks at the state with open edits, so a layer just added to the open timeline is found.
  const composition = allCompositions().find(({ id }) => id === compositionId)
  const { targetItemId, property } = control
  const target = composition?.items.find((item) => item.id === targetItemId)
  const name = control.name.trim()
  if (!composition || !name || controlKindOf(target, property) !== control.kind) return undefined
  const controls = composition.compositionControls?.controls ?? []
  if (controls.some((entry) => entry.targetItemId === targetItemId && entry.property === property)) {
    return undefined
  }
  const id = newId()
  // The new id and the trimmed name come after the spread, or the raw name would win.
  writeControls('ADD_COMPOSITION_CONTROL', compositionId, [...controls, { ...control, id, name }], {
    property,
  })
  return id
}

export function renameCompositionControl(compositionId: string, controlId: string, name: string): void {
  const controls = CompositionsStore.getState().getComposition(compositionId)?.compositionControls?.controls
  const nextName = name.trim()
  // An unknown id, an empty name and the name it already has all stop here, so none of them leaves
  // an undo step.
  if (!nextName || !controls?.some(({ id, name: old }) => id === controlId && old !== nextName)) return
  writeControls(
    'RENAME_COMPOSITION_CONTROL',
    compositionId,
    controls.map((control) => (control.id === controlId ? { ...control, name: nextName } : control)),
    { controlId },
  )
}

function writeControls(
  command: StepName,
  compositionId: string,
  controls: CompositionControl[],
  details: Record<string, string>,
): void {
  runHistoryCommand(
    command,
    () =>
      CompositionsStore.getState().updateComposition(compositionId, {
        compositionControls: { version: 1, controls },
      }),
    { compositionId, ...details },
  )
}

/** Sequences with a tab take the project's size, rate and background. */
function syncTopLevelSequenceCanvas({ width, height, fps, backgroundColor }: ProjectMetadata): void {
  const { compositions, setCompositions } = CompositionsStore.getState()
  const { topLevelSequenceIds } = TopLevelSequencesStore.getState()
  const next = compositions.map((composition) =>
    composition.editorKind !== 'composite-2d' && topLevelSequenceIds.includes(composition.id)
      ? patchRecord(composition, { width, height, fps, backgroundColor })
      : composition,
  )
  // Untouched compositions keep their identity, so the store is written only when some sequence
  // really took a new value.
  if (next.some((composition, at) => composition !== compositions[at])) setCompositions(next)
}
