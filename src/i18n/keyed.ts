import { i18n } from "./language";

const LANGUAGE_ORDER = ["fr", "en", "ar", "es"] as const;

type Texts = readonly [fr: string, en: string, ar: string, es: string];

/**
 * The texts that exist in all four languages, addressed by group and key. The till shows five of them: those of the
 * theme in the settings (`settings.light`, `dark` and `system`), `customers.averageBasket` and `reservations.inPerson`.
 * Everything else that a person reads goes through `tr`. Only screens that show these texts import this file, so the
 * others do not carry it.
 */
const TEXTS = {
  nav: {
    dashboard: ["Suivi", "Tracking", "المتابعة", "Seguimiento"],
    newOrder: ["Nouvelle commande", "New order", "طلب جديد", "Nuevo pedido"],
    tables: ["Tables", "Tables", "الطاولات", "Mesas"],
    history: ["Historique", "History", "السجل", "Historial"],
    menu: ["Menu", "Menu", "القائمة", "Carta"],
    stats: ["Statistiques", "Statistics", "الإحصائيات", "Estadísticas"],
    settings: ["Réglages", "Settings", "الإعدادات", "Ajustes"],
    help: ["Aide", "Help", "المساعدة", "Ayuda"],
    logout: ["Déconnexion", "Sign out", "تسجيل الخروج", "Cerrar sesión"],
  },
  dashboard: {
    today: ["Aujourd'hui", "Today", "اليوم", "Hoy"],
    orders: ["commande", "order", "طلب", "pedido"],
    orders_plural: ["commandes", "orders", "طلبات", "pedidos"],
    awaitingPayment: ["Attente paiement", "Awaiting payment", "في انتظار الدفع", "Pendiente de pago"],
    preparing: ["En préparation", "Preparing", "قيد التحضير", "En preparación"],
    ready: ["Prêt", "Ready", "جاهز", "Listo"],
    noOrders: ["Aucune commande", "No orders", "لا توجد طلبات", "Ningún pedido"],
    confirmAll: ["Tout confirmer", "Confirm all", "تأكيد الكل", "Confirmar todo"],
    inPrep: ["en préparation", "preparing", "قيد التحضير", "en preparación"],
    readyCount: ["prêtes", "ready", "جاهزة", "listos"],
    waiting: ["en attente", "waiting", "في الانتظار", "en espera"],
  },
  pos: {
    searchProduct: ["Rechercher un article", "Search for an item", "البحث عن صنف", "Buscar un artículo"],
    noResults: ["Aucun résultat", "No results", "لا توجد نتائج", "Sin resultados"],
    noCategory: ["Aucune catégorie", "No category", "لا توجد فئة", "Ninguna categoría"],
    takeaway: ["À emporter", "Takeaway", "طلب خارجي", "Para llevar"],
    counter: ["Comptoir", "Counter", "المنضدة", "Barra"],
    table: ["Table", "Table", "طاولة", "Mesa"],
    serviceType: ["Type de service", "Service type", "نوع الخدمة", "Tipo de servicio"],
    pay: ["Encaisser", "Collect payment", "تحصيل الدفع", "Cobrar"],
    cart: ["Panier", "Cart", "السلة", "Cesta"],
    emptyCart: ["Panier vide", "Empty cart", "السلة فارغة", "Cesta vacía"],
    kitchenNote: ["Note cuisine", "Kitchen note", "ملاحظة للمطبخ", "Nota para cocina"],
    discount: ["Remise", "Discount", "خصم", "Descuento"],
    tip: ["Pourboire", "Tip", "إكرامية", "Propina"],
    customItem: ["Article divers", "Custom item", "صنف متنوع", "Artículo libre"],
    clearCart: ["Vider le panier", "Empty the cart", "إفراغ السلة", "Vaciar la cesta"],
    outOfStock: ["Rupture", "Out of stock", "نفد المخزون", "Agotado"],
  },
  payment: {
    confirm: ["Confirmer le paiement", "Confirm the payment", "تأكيد الدفع", "Confirmar el pago"],
    howToPay: ["Mode de paiement", "Payment method", "طريقة الدفع", "Forma de pago"],
    cash: ["Espèces", "Cash", "نقدًا", "Efectivo"],
    card: ["Carte bancaire", "Bank card", "بطاقة مصرفية", "Tarjeta bancaria"],
    terminal: ["TPE", "Payment terminal", "جهاز الدفع", "Datáfono"],
    mealVoucher: ["Ticket restaurant", "Meal voucher", "قسيمة طعام", "Vale de comida"],
    mixed: ["Paiement mixte", "Split payment", "دفع مختلط", "Pago mixto"],
    printBill: ["Imprimer l'addition", "Print the bill", "طباعة الفاتورة", "Imprimir la cuenta"],
    cancel: ["Annuler", "Cancel", "إلغاء", "Cancelar"],
    processing: ["Paiement en cours", "Payment in progress", "الدفع جارٍ", "Pago en curso"],
    total: ["Total", "Total", "المجموع", "Total"],
    totalWithTip: ["Total avec pourboire", "Total with tip", "المجموع مع الإكرامية", "Total con propina"],
    cashAmount: ["Montant reçu", "Amount received", "المبلغ المستلم", "Importe recibido"],
    confirm_btn: ["Valider", "Confirm", "تأكيد", "Validar"],
  },
  history: {
    title: ["Historique", "History", "السجل", "Historial"],
    search: ["Rechercher", "Search", "بحث", "Buscar"],
    all: ["Toutes", "All", "الكل", "Todos"],
    completed: ["Terminées", "Completed", "مكتملة", "Terminados"],
    cancelled: ["Annulées", "Cancelled", "ملغاة", "Anulados"],
    refresh: ["Actualiser", "Refresh", "تحديث", "Actualizar"],
    noOrders: ["Aucune commande", "No orders", "لا توجد طلبات", "Ningún pedido"],
    todayRevenue: ["Recette du jour", "Today's takings", "إيراد اليوم", "Ventas de hoy"],
    todayOrders: ["Commandes du jour", "Today's orders", "طلبات اليوم", "Pedidos de hoy"],
  },
  settings: {
    title: ["Réglages", "Settings", "الإعدادات", "Ajustes"],
    account: ["Compte", "Account", "الحساب", "Cuenta"],
    email: ["E-mail", "Email", "البريد الإلكتروني", "Correo electrónico"],
    role: ["Rôle", "Role", "الدور", "Función"],
    tables: ["Tables", "Tables", "الطاولات", "Mesas"],
    noTables: ["Aucune table", "No tables", "لا توجد طاولات", "Ninguna mesa"],
    addTable: ["Ajouter une table", "Add a table", "إضافة طاولة", "Añadir una mesa"],
    apiServer: ["Serveur", "Server", "الخادم", "Servidor"],
    save: ["Enregistrer", "Save", "حفظ", "Guardar"],
    saved: ["Enregistré", "Saved", "تم الحفظ", "Guardado"],
    printers: ["Imprimantes", "Printers", "الطابعات", "Impresoras"],
    detect: ["Détecter", "Detect", "اكتشاف", "Detectar"],
    test: ["Tester", "Test", "اختبار", "Probar"],
    preview: ["Aperçu", "Preview", "معاينة", "Vista previa"],
    cashPrinter: ["Imprimante caisse", "Register printer", "طابعة الصندوق", "Impresora de caja"],
    kitchenPrinter: ["Imprimante cuisine", "Kitchen printer", "طابعة المطبخ", "Impresora de cocina"],
    autoPrint: ["Impression automatique", "Automatic printing", "طباعة تلقائية", "Impresión automática"],
    detailed: ["Détaillé", "Detailed", "مفصل", "Detallado"],
    simplified: ["Simplifié", "Simplified", "مبسط", "Simplificado"],
    both: ["Les deux", "Both", "كلاهما", "Ambos"],
    noPrint: ["Aucune impression", "No printing", "بدون طباعة", "Sin impresión"],
    qrCodes: ["QR codes", "QR codes", "رموز QR", "Códigos QR"],
    clickCollect: ["Click & collect", "Click & collect", "الطلب والاستلام", "Recogida en local"],
    tableQR: ["QR code de table", "Table QR code", "رمز QR للطاولة", "Código QR de mesa"],
    appearance: ["Apparence", "Appearance", "المظهر", "Apariencia"],
    light: ["Clair", "Light", "فاتح", "Claro"],
    dark: ["Sombre", "Dark", "داكن", "Oscuro"],
    system: ["Système", "System", "النظام", "Sistema"],
    training: ["Mode formation", "Training mode", "وضع التدريب", "Modo formación"],
    trainingDesc: [
      "S'entraîner sans enregistrer de vente",
      "Practise without recording sales",
      "التدرب دون تسجيل المبيعات",
      "Practicar sin registrar ventas",
    ],
    actions: ["Actions", "Actions", "إجراءات", "Acciones"],
    restart: ["Redémarrer", "Restart", "إعادة التشغيل", "Reiniciar"],
    quit: ["Quitter", "Quit", "خروج", "Salir"],
    language: ["Langue", "Language", "اللغة", "Idioma"],
  },
  stats: {
    title: ["Statistiques", "Statistics", "الإحصائيات", "Estadísticas"],
    overview: ["Vue d'ensemble", "Overview", "نظرة عامة", "Resumen"],
    products: ["Articles", "Items", "الأصناف", "Artículos"],
    payments: ["Paiements", "Payments", "المدفوعات", "Pagos"],
    hours: ["Heures", "Hours", "الساعات", "Horas"],
    today: ["Aujourd'hui", "Today", "اليوم", "Hoy"],
    yesterday: ["Hier", "Yesterday", "أمس", "Ayer"],
    week: ["Semaine", "Week", "الأسبوع", "Semana"],
    month: ["Mois", "Month", "الشهر", "Mes"],
    quarter: ["Trimestre", "Quarter", "ربع السنة", "Trimestre"],
    year: ["Année", "Year", "السنة", "Año"],
    exportPeriod: ["Exporter la période", "Export the period", "تصدير الفترة", "Exportar el período"],
    exportCsv: ["Exporter en CSV", "Export as CSV", "تصدير بصيغة CSV", "Exportar en CSV"],
    fec: ["Export FEC", "FEC export", "تصدير FEC", "Exportación FEC"],
    revenue: ["Chiffre d'affaires", "Revenue", "الإيرادات", "Ingresos"],
    avgTicket: ["Ticket moyen", "Average receipt", "متوسط الفاتورة", "Tique medio"],
    peakHour: ["Heure de pointe", "Peak hour", "ساعة الذروة", "Hora punta"],
  },
  tables: {
    floorPlan: ["Plan de salle", "Floor plan", "مخطط الصالة", "Plano de sala"],
    occupied: ["occupée", "occupied", "مشغولة", "ocupada"],
    occupied_plural: ["occupées", "occupied", "مشغولة", "ocupadas"],
    billRequested: ["addition demandée", "bill requested", "طلب الفاتورة", "cuenta pedida"],
    billRequested_plural: ["additions demandées", "bills requested", "طلبات الفواتير", "cuentas pedidas"],
    manage: ["Gérer les tables", "Manage tables", "إدارة الطاولات", "Gestionar las mesas"],
    addTables: ["Ajouter des tables", "Add tables", "إضافة طاولات", "Añadir mesas"],
    noTables: ["Aucune table", "No tables", "لا توجد طاولات", "Ninguna mesa"],
    covers: ["Couverts", "Guests", "عدد الضيوف", "Cubiertos"],
    openTable: ["Ouvrir la table", "Open the table", "فتح الطاولة", "Abrir la mesa"],
    free: ["Libre", "Free", "شاغرة", "Libre"],
    bill: ["Addition", "Bill", "الفاتورة", "Cuenta"],
  },
  customers: {
    // Short for what one order comes to: the register's cart has the same name in French only.
    averageBasket: ["Panier", "Avg. order", "متوسط السلة", "Cesta media"],
  },
  reservations: {
    // Who came by to reserve. An order that is eaten here has the same name in French only.
    inPerson: ["Sur place", "In person", "حضوريًا", "En persona"],
  },
  common: {
    cancel: ["Annuler", "Cancel", "إلغاء", "Cancelar"],
    confirm: ["Confirmer", "Confirm", "تأكيد", "Confirmar"],
    save: ["Enregistrer", "Save", "حفظ", "Guardar"],
    delete: ["Supprimer", "Delete", "حذف", "Eliminar"],
    edit: ["Modifier", "Edit", "تعديل", "Modificar"],
    add: ["Ajouter", "Add", "إضافة", "Añadir"],
    close: ["Fermer", "Close", "إغلاق", "Cerrar"],
    loading: ["Chargement", "Loading", "جارٍ التحميل", "Cargando"],
    error: ["Erreur", "Error", "خطأ", "Error"],
    retry: ["Réessayer", "Try again", "إعادة المحاولة", "Reintentar"],
    noData: ["Aucune donnée", "No data", "لا توجد بيانات", "Sin datos"],
  },
} as const satisfies Record<string, Record<string, Texts>>;

type Groups = typeof TEXTS;
export type TextKey = { [Group in keyof Groups]: `${Group}.${keyof Groups[Group] & string}` }[keyof Groups];

const ALL = new Map<string, Texts>(
  Object.entries(TEXTS).flatMap(([group, texts]) =>
    Object.entries(texts).map(([key, text]) => [`${group}.${key}`, text] as const),
  ),
);

/** The text of a key in the language in force; French where that language has none. */
export function keyedText(key: TextKey): string {
  const position = LANGUAGE_ORDER.findIndex((code) => code === i18n.language);
  return ALL.get(key)?.[Math.max(0, position)] ?? key;
}
