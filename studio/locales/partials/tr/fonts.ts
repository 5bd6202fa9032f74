export default {
  fonts: {
    unavailable: 'Yüklenemedi: {{fonts}}. Yerine gösterilen: {{fallback}}.',
    missingFeature: '{{font}} yazı tipinde {{tag}} özelliği yok. Bulunan özellikler: {{features}}.',
  },
}
