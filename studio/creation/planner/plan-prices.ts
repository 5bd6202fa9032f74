/*
 * Joins the fixed service prices with a function that prices generated material from the catalogue
 * of models. The catalogue lives in a shared store: one path loads it when the plan needs it, and
 * the prices are then built from whatever the store holds.
 */
import type { GenerationPriceRequest, PlanPrices } from '@quobrix/agent-core/plan/figures'
import type { PlanContent } from '@quobrix/agent-core/plan/records'
import { hostedAccount } from '@/storage/session'
import { loadCatalogue } from '../generation/generation-controller'
import { plannedCredits } from '../generation/generation-request'
import { GenerationStore } from '../generation/generation-store'
import type { GenerationModel } from '../generation/records'
import { SERVICE_PRICES } from '../generation/service-prices'

/** The models' prices are fetched only for a plan that names one. */
export function needsModelPrices({ scenes, music }: PlanContent): boolean {
  const isNamed = scenes.some(({ visual }) => 'modelId' in visual && visual.modelId !== undefined)
  // Without a hosted account the answer is false, whichever models the plan names.
  return hostedAccount() !== null && (isNamed || music?.modelId !== undefined)
}

export function pricesWithModels(models: readonly GenerationModel[]): PlanPrices {
  const generation = (request: GenerationPriceRequest) => {
    const model = models.find(({ id }) => id === request.modelId)
    // A model that isn't in the catalogue gives undefined, which is not the same as a price of 0.
    return model && plannedCredits(model, request)
  }
  return { ...SERVICE_PRICES, generation }
}

/** Without those of the models while the service can't be reached. */
export async function loadPlanPrices(plan: PlanContent | undefined): Promise<PlanPrices> {
  if (plan && needsModelPrices(plan)) await loadCatalogue()
  return pricesWithModels(GenerationStore.getState().catalog)
}
