/**
 * Words the shader editor, the import dialog and the undo history entries for shader changes. The
 * hints quote code, `params.<name>` and `input_<name>(uv)`, which users copy into their shaders,
 * so those parts must stay exactly as the shader code expects them. The `leave` texts cover a
 * shader that doesn't draw yet: its changes can't be saved, so the choice is to keep editing or
 * discard. `delete` warns that the shader also disappears wherever it is used.
 */
export const shaderEditor = {
  title: 'Shader {{name}}',
  shaderName: 'Nombre del shader',
  code: 'Código',
  save: 'Guardar',
  duplicate: 'Duplicar',
  reorder: 'Mover {{name}}',
  remove: 'Quitar {{name}}',
  controls: {
    title: 'Controles',
    hint: 'Aparecen en el inspector. El código los lee como params.<name>.',
    empty: 'Aún no hay controles.',
    add: 'Añadir control',
    type: 'Tipo',
    min: 'Mín.',
    max: 'Máx.',
    default: 'Inicial',
    types: {
      number: 'Número',
      int: 'Número entero',
      angle: 'Ángulo',
      color: 'Color',
      point: 'Punto',
      checkbox: 'Casilla',
      select: 'Opciones',
    },
  },
  inputs: {
    title: 'Entradas',
    hint: 'Otras capas. El código las lee con input_<name>(uv).',
    empty: 'No lee ninguna otra capa.',
    add: 'Añadir entrada',
    required: 'Necesita una capa',
    consume: 'Ocultar la propia capa',
    wrap: {
      label: 'Más allá de los bordes',
      clamp: 'Estirar borde',
      repeat: 'Repetir',
      mirror: 'Reflejar',
    },
    filter: {
      label: 'Escalado',
      linear: 'Suave',
      nearest: 'Píxeles nítidos',
    },
  },
  uses: {
    title: 'Usado por',
    empty: 'Ninguna capa usa todavía este shader.',
    fork: 'Hacer una copia para esta capa',
  },
  kinds: {
    effect: 'Efecto',
    generator: 'Capa',
    transition: 'Transición',
  },
  own: 'En este proyecto',
  delete: 'Eliminar {{name}}, también donde se usa',
  starter: {
    effectName: 'Mi shader',
  },
  leave: {
    title: '¿Salir sin guardar?',
    text: 'El shader aún no dibuja, así que tus cambios no se pueden guardar.',
    stay: 'Seguir editando',
    discard: 'Descartar cambios',
  },
}

/**
 * The import form asks for license, author and link next to the code, so that the origin can be
 * recorded with the shader. `use` imports, while `replace` has its own label because it overwrites
 * an existing shader.
 */
export const shaderImport = {
  title: 'Importar shader',
  dialect: 'Tipo de código',
  useAs: 'Usar como',
  source: 'Código',
  paste: 'Pega el código aquí',
  name: 'Nombre',
  license: 'Licencia',
  author: 'Autor',
  url: 'Enlace',
  use: 'Importar',
  replace: 'Reemplazar shader',
}

/**
 * Keys here are upper-case command names, so renaming a command without its key would lose the
 * label. Creating an effect and creating a transition read the same, "Nuevo shader".
 */
export const history = {
  ADD_LIBRARY_SHADER_LAYER: 'Añadir capa de shader',
  APPLY_LIBRARY_SHADER: 'Aplicar shader',
  CREATE_SHADER_EFFECT: 'Nuevo shader',
  CREATE_SHADER_TRANSITION: 'Nuevo shader',
  SET_LIBRARY_TRANSITION: 'Cambiar shader de la transición',
}

export default { history, shaderEditor, shaderImport }
