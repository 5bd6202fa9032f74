/*
 * Maps tool names to handlers that load their module by a dynamic import when the tool is called,
 * then pass the call's arguments on unchanged. Loading this map pulls in none of the
 * implementations, since its one static import is of types only. A module that fails to load
 * rejects the returned promise just as a failure inside the tool would.
 */
import type { ToolHandlers } from '@/executor/core/tool-handlers'

/**
 * Both generation tools go through this one loader. The module system keeps a loaded module, so
 * later calls get the same instance.
 */
const generation = () => import('./generation/agent-generation')
/**
 * Search and import have to reach the same module instance, because a search leaves its results in
 * a module-level map that the import reads by id.
 */
const stock = () => import('./generation/agent-stock')

/** What the tools of the executor take over from here. */
export const creationToolHandlers: ToolHandlers = {
  run_script: async (...call) => (await import('./scripts/run-script-tool')).runScript(...call),
  regenerate_recipe: async (...call) =>
    (await import('./scripts/regenerate-recipe-tool')).regenerateRecipe(...call),
  import_graphic_resources: async (...call) =>
    (await import('./graphics/import-resources')).importGraphicResources(...call),
  stage_graphic_source: async (...call) =>
    (await import('./graphics/stage-source')).stageGraphicSource(...call),
  preview_graphic: async (...call) => (await import('./graphics/preview-graphic')).previewGraphic(...call),
  create_graphic: async (...call) => (await import('./graphics/create-graphic')).createGraphic(...call),
  // The tool name and the exported function differ here, so a rename on either side has to keep
  // this pairing.
  revise_graphic: async (...call) => (await import('./graphics/revise-graphic')).planReviseGraphic(...call),
  read_graphic: async (...call) => (await import('./graphics/read-graphic')).readGraphicHandler(...call),
  set_graphic_inputs: async (...call) =>
    (await import('./graphics/set-graphic-inputs')).setGraphicInputs(...call),
  edit_graphic: async (...call) => (await import('./graphics/edit-graphic')).editGraphic(...call),
  organize_assets: async (...call) => (await import('./organize-assets')).organizeAssets(...call),
  list_generation_models: async (...call) => (await generation()).listGenerationModels(...call),
  generate_media: async (...call) => (await generation()).generateMedia(...call),
  generate_voiceover: async (...call) =>
    (await import('./generation/agent-voiceover')).generateVoiceover(...call),
  list_audio_options: async (...call) =>
    (await import('./generation/audio-options')).listAudioOptions(...call),
  analyze_audio: async (...call) => (await import('./sounds/analyze-audio')).analyzeAudio(...call),
  read_waveform: async (...call) => (await import('./sounds/read-waveform')).readWaveform(...call),
  import_sfx: async (...call) => (await import('./sounds/import-sfx')).importSfx(...call),
  search_stock: async (...call) => (await stock()).searchStockMedia(...call),
  import_stock: async (...call) => (await stock()).importStockMedia(...call),
}
