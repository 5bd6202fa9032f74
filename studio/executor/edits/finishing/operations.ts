import type { BatchOperation, FamiliesOf } from '../operation-family'

/** The operations of `finish_timeline` and `edit_3d`, and those of `edit_timeline` that change the structure of layers. */
export const FINISHING_OPERATIONS: FamiliesOf<BatchOperation> = {}
