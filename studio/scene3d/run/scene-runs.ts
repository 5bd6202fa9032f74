import { lastOf } from '@/base/known-entries'
import type { MotionBlurSettings, Scene3DSettings, TimelineItem } from '@/document/records'

/** Neighbouring 3D layers that are drawn as one scene, the bottom one first. */
export interface SceneRun {
  members: TimelineItem[]
  /** One a member. */
  trackOrders: number[]
  /** Which shows the surroundings already; they would cover it. */
  hasRunBelow?: boolean
}

export type LayerClass = 'member' | 'breaker' | 'invisible'

export interface SceneRunTask {
  type: 'scene3d'
  run: SceneRun
  /** Of the last member. */
  trackOrder: number
}

/** A flat layer between two members is drawn below the whole run, unless it breaks it. */
export function groupScene3dRuns<Task extends { type: string; trackOrder: number; item?: TimelineItem }>(
  tasks: readonly Task[],
  classify: (item: TimelineItem) => LayerClass,
  /** Members with different keys form different runs. */
  runKeyOf: (task: Task) => unknown = () => null,
): (Task | SceneRunTask)[] {
  const grouped: (Task | SceneRunTask)[] = []
  let run: SceneRun = { members: [], trackOrders: [] }
  let runKey: unknown
  const closeRun = () => {
    if (run.members.length > 0) {
      const hasRunBelow = grouped.some(({ type }) => type === 'scene3d')
      grouped.push({ type: 'scene3d', run: { ...run, hasRunBelow }, trackOrder: lastOf(run.trackOrders) })
    }
    run = { members: [], trackOrders: [] }
  }
  for (const task of tasks) {
    const layer = task.type === 'item' && task.item ? classify(task.item) : 'breaker'
    if (layer === 'member') {
      const key = runKeyOf(task)
      if (run.members.length > 0 && key !== runKey) closeRun()
      runKey = key
      run.members.push(task.item!)
      run.trackOrders.push(task.trackOrder)
      continue
    }
    if (layer === 'breaker') closeRun()
    grouped.push(task)
  }
  closeRun()
  return grouped
}

/** Settings that only the 3D engine can follow. */
export function sceneNeedsPass(settings: Scene3DSettings): boolean {
  const { bloom, ambientOcclusion, toneMapping = 'none', exposure = 0, environment } = settings
  const isGraded = toneMapping !== 'none' || exposure !== 0
  return strengthOf(bloom) + strengthOf(ambientOcclusion) > 0 || isGraded || environment !== undefined
}

/** Bloom and occlusion are on with settings of their own, unless these say 0. */
export function strengthOf(setting: { intensity?: number } | null | undefined): number {
  return setting ? (setting.intensity ?? 1) : 0
}

export function isShutterOpen(settings: MotionBlurSettings | undefined): boolean {
  return (settings?.shutterAngle ?? DEFAULT_SHUTTER_ANGLE) > 0
}

const DEFAULT_SHUTTER_ANGLE = 180

/** A null draws nothing, a group only a box of its own or its layers as one. */
export function controllerDraws(item: TimelineItem): boolean {
  if (item.type !== 'controller' || item.controllerKind !== 'group') return false
  const { fillColor, strokeColor, compositeAsOne } = item.groupStyle ?? {}
  return Boolean(fillColor || strokeColor || compositeAsOne)
}
