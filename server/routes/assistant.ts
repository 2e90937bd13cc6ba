import { randomUUID } from "node:crypto";
import { z } from "zod";
import { businessDateOf } from "@/core/time";
import { conversationsIn } from "../assistant/conversations";
import { answerFromFigures, NO_FIGURES } from "../assistant/figures";
import { askLanguageModel, languageModel, type Said } from "../assistant/languageModel";
import { menuInWords, withTargets } from "../assistant/menu";
import type { RouteFamily } from "../kernel/api";
import { ApiError } from "../kernel/errors";
import { text } from "../menu/fields";
import { businessSettings } from "../settings/business";
import { AI_ASSISTANT_SETTING } from "./settings/restaurant";

interface Question {
  restaurantId: string;
  message: string;
  now: Date;
  seesCustomers: boolean;
}

/** What the model is told of a conversation: enough to follow it, and never a day's worth. */
const REMEMBERED = 20;
const QUESTIONS_AN_HOUR = 60;
const HOUR_MS = 3_600_000;
/** A conversation ends with its panel. */
const KEPT_MS = 24 * HOUR_MS;

const ACTIONS =
  "CREATE_PROMO_CODE{code,discountType:PERCENT|AMOUNT,discountValue,validTo:AAAA-MM-JJ}, CREATE_OFFER{name,discountType:PERCENT|FIXED,discountValue,productIds,categoryIds,endsAt:AAAA-MM-JJ}, ADJUST_STOCK{productId,movementType:IN|OUT|WASTE|ADJUSTMENT,quantity,reason}, TOGGLE_PRODUCT_AVAILABILITY{productId,active}, PAUSE_PROMO_CODE{promoCodeId}, EXTEND_PROMO_CODE{promoCodeId,validTo:AAAA-MM-JJ}, CREATE_PRODUCT{categoryId,name,description,price}, CREATE_CATEGORY{name,description}, RENAME_CATEGORY{categoryId,name}, ADJUST_PRODUCT_PRICE{productId,newPrice à 20 % près}, CREATE_UPSELL_RULE{name,triggerProductId,suggestedProductIds,message}, CREATE_OPTION_GROUP{name,type:SINGLE|MULTIPLE|QUANTITY|INGREDIENT,minSelect,maxSelect}, ADD_OPTION_ITEM{optionGroupId,name,price}";

/** The owner's assistant: a language model where one is set up, the restaurant's own figures otherwise. */
export const assistantRoutes: RouteFamily = (api, { store, sessions }) => {
  /** When each member asked something. */
  const questions = new Map<string, number[]>();
  const conversations = conversationsIn(store);

  const answerOf = api.question(
    "assistant",
    ({ restaurantId, message, now, seesCustomers }: Question) =>
      answerFromFigures(store, restaurantId, message, now, seesCustomers) ?? null,
  );

  api.waiting(
    "POST",
    "/api/admin/assistant/chat",
    {
      permission: "access_stats",
      isForManagers: true,
      body: z.object({
        message: text(4000).min(1),
        conversationId: z.string().max(100).optional(),
        pageContext: text(200).optional(),
      }),
    },
    async (call) => {
      const { restaurantId, session, body, now } = call;
      if (!store.setting(restaurantId, AI_ASSISTANT_SETTING, true))
        throw new ApiError(403, "ASSISTANT_OFF", "L'assistant IA est désactivé dans les réglages.");

      const member = `${restaurantId} ${session.account.id}`;
      const lately = (questions.get(member) ?? []).filter((at) => at > now.getTime() - HOUR_MS);
      if (lately.length >= QUESTIONS_AN_HOUR)
        throw new ApiError(
          429,
          "TOO_MANY_QUESTIONS",
          "Trop de questions posees a l'assistant IA. Reessayez dans quelques minutes.",
        );

      questions.set(member, [...lately, now.getTime()]);
      const known = body.conversationId ? conversations.find(restaurantId, body.conversationId) : undefined;
      const conversation =
        known?.memberId === session.account.id
          ? known
          : { id: randomUUID(), memberId: session.account.id, said: [], createdAt: now.toISOString() };
      const question: Said = { role: "user", content: body.message };

      const figures = await answerOf({
        restaurantId,
        message: body.message,
        now,
        seesCustomers: sessions.can(session, "view_customers"),
      });
      const model = languageModel();

      const askModel = (by: NonNullable<typeof model>) => {
        const seen = body.pageContext ?? "la caisse";
        const known = figures && !figures.isRefusal ? `Chiffres de sa caisse sur la question : ${figures.answer} ` : "";
        const today = businessDateOf(now, businessSettings(store, restaurantId).timeZone);
        const content = `Tu aides le patron d'un restaurant, qui regarde : ${seen}. ${known}Réponds en français, brièvement. Nous sommes le ${today}. Pour proposer des actions, réponds en JSON {"answer", "proposedActions":[{"type","label","payload"}]} avec ces types : ${ACTIONS}. La carte :\n${menuInWords(store, restaurantId)}`;
        return askLanguageModel(by, [{ role: "system", content }, ...conversation.said, question]);
      };

      const answer = model ? await askModel(model) : (figures ?? NO_FIGURES);
      call.once(() => {
        for (const { id } of conversations.list(restaurantId, { to: new Date(now.getTime() - KEPT_MS).toISOString() }))
          conversations.remove(restaurantId, id);

        return conversations.put(restaurantId, {
          ...conversation,
          said: [...conversation.said, question, { role: "assistant" as const, content: answer.answer }].slice(
            -REMEMBERED,
          ),
        });
      });

      return {
        conversationId: conversation.id,
        answer: answer.answer,
        proposedActions: withTargets(store, restaurantId, answer.proposedActions),
      };
    },
  );
};
