import { z } from 'zod'
import { idSchema } from '../fields'
import { share } from './shared-fields'

/** Where a pin rests in the layer's box; its id is a part of the keys of its two lanes. */
const puppetPin = z.strictObject({
  id: z.string().regex(/^[a-zA-Z0-9_.-]{1,64}$/),
  x: share,
  y: share,
})

export const setPuppet = z.strictObject({
  type: z.literal('set_puppet'),
  itemId: idSchema,
  pins: z.array(puppetPin).max(24).nullable(),
  mesh: z.enum(['coarse', 'medium', 'fine']).optional(),
  meshFrame: z.int().min(0).optional(),
})
