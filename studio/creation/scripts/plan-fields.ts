import { idSchema } from '@quobrix/agent-core/fields'
import { nodeKeySchema } from '@quobrix/agent-core/plan/recipes'
import { z } from 'zod'
import { scriptColor } from './script-colors'

export const length = z.number().min(-100_000).max(100_000)
export const side = z.number().min(0).max(32_768)
export const turn = z.number().min(-36_000).max(36_000)
export const seconds = z.number().min(0).max(36_000)
export const color = scriptColor.optional()
export const point = z.tuple([length, length])
export const point3D = z.tuple([length, length, length])
/** Left, top, width and height in pixels of the picture. */
export const rect = z.tuple([length, length, side, side])
export const nodeId = nodeKeySchema
/** Names a node; one that is not there is told by its name, whatever letters that has. */
export const nodeReference = idSchema
export const timing = { at: seconds.optional(), duration: seconds.optional() }
export const basedOn = z.enum(['characters', 'characters-excluding-spaces', 'words', 'lines']).optional()
export const order = z.enum(['forward', 'backward', 'center', 'edges', 'random']).optional()

export type PictureRect = z.infer<typeof rect>
