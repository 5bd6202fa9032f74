/**
 * Spanish wording for the panel that edits a shader's passes: adding, moving and removing them,
 * their type and size. The text pass_<name>(uv) in the hint is shader code the user types, so it
 * stays untranslated, while {{index}} is filled in at display time. Inner keys such as fragment
 * and compute are lookup names and stay in English.
 */
export const shaderEditor = {
  passes: {
    title: 'Pasadas',
    hint: 'Cada pasada es una función del código de arriba. Se ejecutan en orden, y las posteriores leen las anteriores con pass_<name>(uv). La última pasada es la capa.',
    result: 'Resultado',
    kindLabel: 'Tipo',
    kind: { fragment: 'Fragmento', compute: 'Cómputo' },
    scaleLabel: 'Tamaño',
    scaleFull: 'Completo',
    scaleHalf: 'Mitad',
    scaleQuarter: 'Cuarto',
    regionWidth: 'Anchura de la región',
    regionHeight: 'Altura de la región',
    showCode: 'Mostrar código',
    add: { fragment: 'Añadir pasada de fragmento', compute: 'Añadir pasada de cómputo' },
    reorder: 'Mover pasada {{index}}',
    remove: 'Quitar pasada {{index}}',
  },
}

/**
 * The key shaderEditor becomes the top-level name under which the strings are looked up.
 */
export default { shaderEditor }
