/**
 * Spanish wording for the language switcher, including its load failure message.
 */
export default {
  language: {
    label: 'Idioma',
    ariaLabel: 'Cambiar el idioma',
    failed: 'No se pudo cargar el idioma',
  },
}
