/**
 * Spanish wording for text animation: when it plays, in what order the pieces move and what counts
 * as a piece. The hint names Entrada, Salida and Bucle, so it must keep the same words as the
 * slots group. The key 'whole-clip' is quoted because a hyphen is not allowed in a bare property
 * name.
 */
export default {
  textMotion: {
    sectionTitle: 'Animación de texto',
    hint: 'El texto se mueve por carácter, palabra o línea. Entrada y Salida se reproducen en los extremos del clip; Bucle, entre ambas.',
    slots: {
      in: 'Entrada',
      out: 'Salida',
      loop: 'Bucle',
    },
    duration: 'Duración',
    stagger: 'Retardo',
    intensity: 'Intensidad',
    order: 'Orden',
    orders: {
      forward: 'Del primero al último',
      backward: 'Del último al primero',
      center: 'Desde el centro',
      random: 'Aleatorio',
    },
    removePreset: 'Quitar {{name}}',
    unit: 'Se mueve por',
    units: {
      character: 'Carácter',
      word: 'Palabra',
      line: 'Línea',
      'whole-clip': 'Todo el texto',
    },
  },
}
