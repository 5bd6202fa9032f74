import { createStore } from '@/base/store'
import type { AssetOrganization } from '../records'
import { CurrentProjectStore } from './project-store'

interface AssetOrganizationState {
  /** Whose folders these are: for a moment they may still be the last project's. */
  projectId: string | null
  organization: AssetOrganization
  /** What the open project holds; null for none. */
  hydrate(organization: AssetOrganization | null): void
}

export const EMPTY_ORGANIZATION: AssetOrganization = { folders: [], assets: [] }

export const AssetOrganizationStore = createStore<AssetOrganizationState>((set) => ({
  projectId: null,
  organization: EMPTY_ORGANIZATION,
  hydrate: (organization) =>
    set({
      projectId: CurrentProjectStore.getState().currentProject?.id ?? null,
      organization: organization ?? EMPTY_ORGANIZATION,
    }),
}))
