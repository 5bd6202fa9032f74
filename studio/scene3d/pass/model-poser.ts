/*
 * Brings a model's object tree to the pose of one drawing. The constructor keeps the morph weights
 * that the model came with; `set` goes back to them, seeks one clip and then writes the weights
 * asked for. So no morph weight carries over from the last pose, and the weights of the pose win
 * over the clip's.
 */
import {
  type AnimationAction,
  type AnimationClip,
  AnimationMixer,
  LoopOnce,
  type Mesh,
  type Object3D,
} from 'three/webgpu'
import { wrap } from '@/base/clamp'
import { type ModelResource, meshesIn } from './model-resource'
import type { ModelPose } from './records'

interface MorphingMesh {
  mesh: Mesh & { morphTargetInfluences: number[] }
  rest: readonly number[]
}

/** Poses one drawing of a model: a moment of an animation, then its morph targets. */
export class ModelPoser {
  private readonly mixer: AnimationMixer
  private readonly actions = new Map<AnimationClip, AnimationAction>()
  private readonly morphing: MorphingMesh[]

  constructor(
    private readonly resource: ModelResource,
    private readonly content: Object3D,
  ) {
    this.mixer = new AnimationMixer(content)
    this.morphing = meshesIn(content).flatMap((mesh) => {
      const { morphTargetInfluences } = mesh
      if (!morphTargetInfluences?.length) return []
      return [{ mesh: mesh as MorphingMesh['mesh'], rest: [...morphTargetInfluences] }]
    })
  }

  set({ animation, morphs }: ModelPose): void {
    // This has to precede `play`, because the mixer saves the values it finds when a clip starts
    // and puts them back when it stops.
    for (const { mesh, rest } of this.morphing) mesh.morphTargetInfluences.splice(0, rest.length, ...rest)
    this.play(animation)
    for (const { mesh: meshName, target, weight } of morphs) {
      const names = this.resource.summary.morphTargets.find(({ mesh }) => mesh === meshName)?.targets ?? []
      const index = names.indexOf(target)
      if (index < 0) continue
      for (const { mesh } of this.morphing) {
        if (mesh.userData.meshName === meshName) mesh.morphTargetInfluences[index] = weight
      }
    }
  }

  dispose(): void {
    this.mixer.stopAllAction()
    this.mixer.uncacheRoot(this.content)
  }

  private play(animation: ModelPose['animation']): void {
    const { animations } = this.resource
    // An unknown name falls back to the first clip. With no animation, or no clips, every action
    // stops.
    const clip = animation && (animations.find(({ name }) => name === animation.name) ?? animations[0])
    for (const [other, action] of this.actions) if (other !== clip) action.stop()
    if (!clip) return
    const action = this.actions.get(clip) ?? this.mixer.clipAction(clip)
    this.actions.set(clip, action)
    action.setLoop(LoopOnce, 1)
    action.clampWhenFinished = true
    if (!action.isRunning()) action.reset().play()
    // `reset` puts the time at zero, so the seek comes after it. The update by 0 then applies that
    // moment without moving on.
    action.time = clipTime(animation.seconds, clip.duration, animation.loop)
    this.mixer.update(0)
  }
}

/** Where in the clip a moment falls. */
function clipTime(seconds: number, duration: number, loop: 'loop' | 'once' | 'pingpong'): number {
  if (duration <= 0) return 0
  if (loop === 'once') return Math.min(duration, Math.max(0, seconds))
  // A pingpong clip of 2 seconds repeats every 4, so second 3 falls at 4 - 3 = 1, on the way back.
  const period = loop === 'loop' ? duration : 2 * duration
  const inPeriod = wrap(seconds, period)
  return inPeriod <= duration ? inPeriod : period - inPeriod
}
