export default {
  fonts: {
    unavailable: 'No se pudo cargar {{fonts}}. En su lugar se muestra {{fallback}}.',
    missingFeature: '{{font}} no tiene la función {{tag}}. Funciones disponibles: {{features}}.',
  },
}
