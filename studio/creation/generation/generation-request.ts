import { defaultGenerationParams, generationCredits, validateGenerationParams } from './generation-params'
import type { GenerationInput, GenerationIssue, GenerationModel, GenerationRequest } from './records'

/** The setting by which some models make several outputs at once. */
const OUTPUT_COUNT = 'count'

interface WantedGeneration {
  prompt?: string
  params: Readonly<Record<string, unknown>>
  /** Files of each input. */
  inputs: Readonly<Record<string, number>>
}

/** The request with its price, or what is wrong with it: first the prompt, then settings, then files. */
export function buildGenerationRequest(
  model: GenerationModel,
  { prompt: text = '', params: wanted, inputs }: WantedGeneration,
): { request: GenerationRequest; credits: number } | { issues: GenerationIssue[] } {
  const prompt = text.trim()
  const issues: GenerationIssue[] = [...promptIssues(model, prompt)]
  const params = defaultGenerationParams(model.params)
  for (const [key, value] of Object.entries(wanted)) {
    const setting = model.params.find((known) => known.key === key)
    const checked = setting ? validateGenerationParams(setting, value) : unknownSetting(model)
    if ('issue' in checked) issues.push({ field: key, message: checked.issue })
    else params[key] = checked.value
  }
  issues.push(...model.inputs.flatMap((input) => [...inputIssues(model, input, inputs)]))
  if (issues.length > 0) return { issues }
  if (Object.values(inputs).some((files) => files > 0)) {
    for (const { key, ignoredWithInputs } of model.params) if (ignoredWithInputs) delete params[key]
  }
  const outputCount = Number(params[OUTPUT_COUNT] ?? 1)
  return {
    request: { modelId: model.id, ...(prompt && { prompt }), params },
    credits: generationCredits(model.pricing, { params, prompt, inputs, outputCount }),
  }
}

export function tellGenerationIssues(issues: readonly GenerationIssue[]): string {
  return issues.map(({ field, message }) => `${field}: ${message}`).join(' ')
}

/** As sentences name it. */
export function inputName({ label, key }: GenerationInput): string {
  return (label ?? key.replace(/([a-z])([A-Z])/g, '$1 $2')).toLowerCase()
}

function* promptIssues({ prompt: rules, name }: GenerationModel, prompt: string): Generator<GenerationIssue> {
  const field = 'prompt'
  if (!rules) {
    if (prompt) yield { field, message: `${name} takes no prompt.` }
  } else if (!prompt) {
    if (rules.required !== false) yield { field, message: 'Describe what to make.' }
  } else if (prompt.length > rules.maxLength) {
    yield { field, message: `Use at most ${rules.maxLength} characters.` }
  }
}

function* inputIssues(
  { inputs, name }: GenerationModel,
  input: GenerationInput,
  given: WantedGeneration['inputs'],
): Generator<GenerationIssue> {
  const { key: field, max, required, requires } = input
  const files = given[field] ?? 0
  if (files === 0) {
    if (required) yield { field, message: `${name} needs a file as its ${inputName(input)}.` }
    return
  }
  if (files > max) yield { field, message: `Attach at most ${max}.` }
  if (requires && !given[requires]) {
    const other = inputs.find(({ key }) => key === requires)
    yield { field, message: `It also needs the ${other ? inputName(other) : requires}.` }
  }
}

function unknownSetting({ name, params }: GenerationModel): { issue: string } {
  const keys = params.map(({ key }) => key).join(', ')
  return { issue: `${name} has no such setting. Use one of: ${keys || 'none'}.` }
}
