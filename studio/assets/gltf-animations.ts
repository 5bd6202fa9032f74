/*
 * Checks a model's animations against accessors, nodes and meshes that were read before, and
 * returns nothing: a fault is thrown as a reader error. For each animation the samplers are
 * resolved to their accessors first, because the channels refer to them by index. Channels are
 * then matched with the property they move, and integer values that have to become floats are
 * charged to the shared decode budget. Keys are added up over the whole model, not for each
 * animation.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { throwReaderError } from './bounded-reading'
import { decodedElements } from './gltf-buffers'
import { type AccessorRecord, FLOAT, type MeshRecord } from './gltf-records'
import {
  checkModelCount,
  type JsonObject,
  readObjectList,
  readOptionalIndex,
  readRequiredIndex,
} from './json-fields'
import type { DecodeBudget, ModelLimits } from './model-limits'

interface AnimatedModel {
  nodes: readonly JsonObject[]
  meshes: readonly MeshRecord[]
  accessors: readonly AccessorRecord[]
  limits: ModelLimits
  budget: DecodeBudget
}

interface Sampler {
  input: AccessorRecord
  output: AccessorRecord
  /**
   * Three for CUBICSPLINE, which stores a tangent before and after each value, otherwise one.
   */
  valuesPerKey: number
}

const INTERPOLATIONS: readonly unknown[] = ['LINEAR', 'STEP', 'CUBICSPLINE']
const PATHS: readonly unknown[] = ['translation', 'rotation', 'scale', 'weights']
/** 8 and 16 bits, signed or not. */
const NORMALIZED_TYPES: readonly number[] = [5120, 5121, 5122, 5123]

export function checkAnimations(description: JsonObject, model: AnimatedModel): void {
  const { limits } = model
  const animations = readObjectList(description, 'animations', 'animations')
  checkModelCount(animations.length, limits.animations, 'animations')
  let keys = 0
  for (const animation of animations) {
    const samplers = readObjectList(animation, 'samplers', 'Animation samplers')
    const channels = readObjectList(animation, 'channels', 'Animation channels')
    checkModelCount(channels.length, limits.channelsPerAnimation, 'channels in an animation')
    checkModelCount(samplers.length, limits.channelsPerAnimation, 'samplers in an animation')
    const read = samplers.map((sampler) => readSampler(sampler, model.accessors))
    // Samplers that no channel uses have been checked by now as well, and their keys count below.
    for (const channel of channels) checkChannel(channel, read, model)
    // Keys are counted once for each sampler, so two samplers that share the same times count them
    // twice.
    keys += read.reduce((sum, { input }) => sum + input.count, 0)
    if (keys > limits.keys) throwReaderError('too_many', `The model has more than ${limits.keys} keys.`)
  }
}

function readSampler(sampler: JsonObject, accessors: readonly AccessorRecord[]): Sampler {
  const input = accessors[readRequiredIndex(sampler.input, accessors.length, 'A sampler’s times')]!
  const output = accessors[readRequiredIndex(sampler.output, accessors.length, 'A sampler’s values')]!
  if (input.type !== 'SCALAR' || input.componentType !== FLOAT) {
    throwReaderError('malformed', 'Animation times are not numbers.')
  }
  // A missing interpolation means LINEAR; any other value has to match a known name exactly.
  const { interpolation = 'LINEAR' } = sampler
  if (!INTERPOLATIONS.includes(interpolation)) {
    throwReaderError('malformed', 'An animation has an unknown interpolation.')
  }
  return { input, output, valuesPerKey: interpolation === 'CUBICSPLINE' ? 3 : 1 }
}

function checkChannel(channel: JsonObject, samplers: readonly Sampler[], model: AnimatedModel): void {
  const { nodes, meshes, budget } = model
  const sampler = samplers[readRequiredIndex(channel.sampler, samplers.length, 'A channel’s sampler')]!
  const { target } = channel
  if (!isRecord(target)) throwReaderError('malformed', 'Channel target.')
  const index = readOptionalIndex(target.node, nodes.length, 'A channel’s node')
  const { path } = target
  if (!PATHS.includes(path)) throwReaderError('malformed', 'A channel animates an unknown property.')
  // A channel without a node moves nothing here, but its sampler, target and path must still be
  // valid.
  if (index === undefined) return

  const { input, output, valuesPerKey } = sampler
  const { mesh } = nodes[index]!
  // The mesh index is used without a check, so the nodes must have been validated against the
  // meshes before. A node without a mesh has no targets, and weights on it are then refused, as no
  // accessor has a count of 0.
  const targets = typeof mesh === 'number' ? meshes[mesh]!.targets : 0
  // Weights hold one value for each morph target. With 10 keys, CUBICSPLINE and 2 targets the
  // output needs 10 × 3 × 2 = 60 values.
  if (output.count !== input.count * valuesPerKey * (path === 'weights' ? targets : 1)) {
    throwReaderError('malformed', 'A channel’s values do not match its times.')
  }
  // Translation and scale have to be floats; only these two paths may use normalised integers.
  const takesIntegers = path === 'rotation' || path === 'weights'
  const fits = output.normalized
    ? takesIntegers && NORMALIZED_TYPES.includes(output.componentType)
    : output.componentType === FLOAT
  if (!fits) {
    throwReaderError('malformed', 'An animation’s values are not floats or normalised integers.')
  }
  // Each normalised integer becomes a 4-byte float. A packed rotation with 100 values has 400
  // numbers and costs 1,600 bytes. The charge is made for each channel, even where channels share
  // a sampler.
  if (output.normalized) budget.decode(decodedElements(output) * 4)
}
