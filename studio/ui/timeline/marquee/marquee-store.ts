import { createStore } from '@/base/store'

/** The clips under the marquee while it is drawn; they are selected on release. */
export const MarqueeStore = createStore<{ itemIds: ReadonlySet<string> }>(() => ({ itemIds: new Set() }))
