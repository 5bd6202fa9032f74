/**
 * Texts for writing shaders in the project, importing them from elsewhere and naming these steps
 * in the undo history. The hints teach how code reaches its values: a control named `speed` is
 * read as `params.speed`, an input named `mask` as `input_mask(uv)`. A shader can be used by
 * several layers, so `fork` offers a copy for one layer, and `delete` warns that the shader also
 * goes where it is used. `leave` appears when a shader does not draw yet, as it can't be saved in
 * that state.
 */
export const shaderEditor = {
  title: 'Shader {{name}}',
  shaderName: 'Name of the shader',
  code: 'Code',
  save: 'Save',
  duplicate: 'Duplicate',
  reorder: 'Move {{name}}',
  remove: 'Remove {{name}}',
  controls: {
    title: 'Controls',
    hint: 'The inspector shows them. The code reads them as params.<name>.',
    empty: 'No controls yet.',
    add: 'Add control',
    type: 'Type',
    min: 'Min',
    max: 'Max',
    default: 'Default',
    types: {
      number: 'Number',
      int: 'Whole number',
      angle: 'Angle',
      color: 'Color',
      point: 'Point',
      checkbox: 'Checkbox',
      select: 'Choice',
    },
  },
  inputs: {
    title: 'Inputs',
    hint: 'Other layers. The code reads them with input_<name>(uv).',
    empty: 'It reads no other layer.',
    add: 'Add input',
    required: 'Needs a layer',
    consume: 'Hide the layer itself',
    wrap: {
      label: 'Beyond the edges',
      clamp: 'Stretch edge',
      repeat: 'Repeat',
      mirror: 'Mirror',
    },
    filter: {
      label: 'Scaling',
      linear: 'Smooth',
      nearest: 'Sharp pixels',
    },
  },
  uses: {
    title: 'Used by',
    empty: 'No layer uses this shader yet.',
    fork: 'Make a copy for this layer',
  },
  kinds: {
    effect: 'Effect',
    generator: 'Layer',
    transition: 'Transition',
  },
  own: 'In this project',
  delete: 'Delete {{name}}, also where it is used',
  starter: {
    effectName: 'My shader',
  },
  leave: {
    title: 'Leave without saving?',
    text: 'The shader does not draw yet, so your changes can’t be saved.',
    stay: 'Keep editing',
    discard: 'Discard changes',
  },
}

/**
 * `license`, `author` and `url` record where imported code comes from, next to the code itself and
 * its `dialect`.
 */
export const shaderImport = {
  title: 'Import shader',
  dialect: 'Kind of code',
  useAs: 'Use as',
  source: 'Code',
  paste: 'Paste the code here',
  name: 'Name',
  license: 'License',
  author: 'Author',
  url: 'Link',
  use: 'Import',
  replace: 'Replace shader',
}

/**
 * The keys are the names of the undoable actions, so they must match them letter for letter. A new
 * effect and a new transition read alike on purpose of the label: both are "New shader".
 */
export const history = {
  ADD_LIBRARY_SHADER_LAYER: 'Add shader layer',
  APPLY_LIBRARY_SHADER: 'Apply shader',
  CREATE_SHADER_EFFECT: 'New shader',
  CREATE_SHADER_TRANSITION: 'New shader',
  SET_LIBRARY_TRANSITION: 'Change transition shader',
}

export default { history, shaderEditor, shaderImport }
