import { createStore } from '@/base/store'
import {
  EditModePreviewStore,
  SlipPreviewStore,
  TrimPairPreviewStore,
} from '@/editing/interaction/edit-previews'
import type { Edge } from '@/editing/records'
import type { EditLimits } from './edit-limits'
import type { ToolOperationMode } from './edit-visuals'

/** The edit of one clip that follows the pointer. Where clips are drawn meanwhile is in `EditModePreviewStore`. */
export interface RunningEdit {
  itemId: string
  /** The clip and the linked companions that are edited with it. */
  targetIds: ReadonlySet<string>
  mode: ToolOperationMode
  /** The edge that is held; null while the whole clip or its content moves. */
  handle: Edge | null
  /** Later or longer is positive; a slip counts in frames of the source. */
  frames: number
  limits: EditLimits
  isConstrained: boolean
  /** Of a stretch. */
  speed?: number
}

interface EditSession {
  edit: RunningEdit | null
  /** Clips that hang on the pointer: their places stay until they are let go. */
  lifted: { itemIds: ReadonlySet<string>; isCopy: boolean } | null
  /** Frames from their places to where they hang. */
  liftedBy: number
}

const AT_REST: EditSession = { edit: null, lifted: null, liftedBy: 0 }

export const EditSessionStore = createStore<EditSession>(() => AT_REST)

export function endEditSession(): void {
  EditModePreviewStore.getState().clear()
  SlipPreviewStore.setState({ itemId: undefined, slipDelta: 0 })
  TrimPairPreviewStore.setState({
    trimmedItemId: undefined,
    neighborItemId: undefined,
    handle: undefined,
    neighborDelta: undefined,
  })
  EditSessionStore.setState(AT_REST)
}
