export default {
  fonts: {
    unavailable: 'Impossible de charger {{fonts}}. {{fallback}} s’affiche à la place.',
    missingFeature: '{{font}} ne possède pas la fonction {{tag}}. Fonctions disponibles : {{features}}.',
  },
}
