/** What people read and choose of a cron expression, and what agents' tools make of their words. */
import i18next from "i18next";
import { expect, test } from "vitest";
import { buildTrigger, callTool } from "#plugins/cron/cron-tools.ts";
import {
  DEFAULT_CRON_SCHEDULE,
  describeScheduleInput,
  parseCronExpression,
  scheduleTimeOptions,
  scheduleToCron,
} from "#plugins/cron/screens/schedule.ts";
import { texts } from "#plugins/cron/screens/texts.ts";

/**
 * Everything but hour and minute comes from the default schedule, which the first row below
 * expects for a plain daily expression.
 */
const time = { ...DEFAULT_CRON_SCHEDULE, hour: 9, minute: 30 };

test.each([
  ["30 9 * * *", time],
  ["30 9 * * 1,3,5", { ...time, freq: "weekly", weekdays: [1, 3, 5] }],
  ["30 9 31 * *", { ...time, freq: "monthly", day: 31 }],
])("the editor shows %s and gives it back", (expr, schedule) => {
  // Both directions are checked, so opening an expression in the editor and saving it unchanged
  // gives the same text.
  expect(parseCronExpression(expr)).toEqual(schedule);
  expect(scheduleToCron(schedule as typeof time)).toBe(expr);
});

test("seven is Sunday, too, and a time between the steps stays a choice", () => {
  // Seven becomes 0, repeated days fall together, and the result is sorted: 1,1,7,0 gives 0 and 1.
  expect(parseCronExpression("0 9 * * 1,1,7,0")?.weekdays).toEqual([0, 1]);
  // The choices come in steps of five minutes. 07:03 lies between two of them and is put in at its
  // place, so the present value can still be shown as selected.
  const times = scheduleTimeOptions(7, 3);
  const place = times.indexOf("07:03");
  expect(times.slice(place - 1, place + 2)).toEqual(["07:00", "07:03", "07:05"]);
});

// Null stands for an expression the editor can't show without changing it: steps, ranges, a
// leading zero, a fixed month, day and weekday together, a day past 31, a sixth field or a short
// name.
test.each([
  "*/15 * * * *",
  "0 9 * * 1-5",
  "0 09 * * *",
  "0 9 1 1 *",
  "0 9 1 * 1",
  "0 9 32 * *",
  "0 0 9 * * *",
  "@daily",
])("the editor leaves %s alone", (expr) => expect(parseCronExpression(expr)).toBeNull());

test("a card tells the schedule in the user's words, or in the agent's where there are none", async () => {
  // An instance of its own keeps these texts out of the global i18next.
  const words = i18next.createInstance();
  await words.init({
    resources: { en: { [texts.ns]: texts.en }, cn: { [texts.ns]: texts.cn } },
    interpolation: { escapeValue: false },
  });
  const told = (language: string, input: object) =>
    describeScheduleInput(input, words.getFixedT(language, texts.ns) as never);
  // Days 0 and 6 are told as Saturday and then Sunday, so Sunday comes last in the words although
  // it's 0 in the expression.
  expect(told("en", { cron_expr: "0 0 * * 0,6" })).toBe("Weekly on Sat, Sun at 00:00");
  expect(told("cn", { cron_expr: "0 0 * * 0,6" })).toBe("每周 周六、周日 00:00");
  // What the editor can't parse is shown as written, without the blanks around it. The same goes
  // for a time that isn't a date.
  expect(told("en", { cron_expr: " */5 * * * * " })).toBe("*/5 * * * *");
  expect(told("en", { once_at: "soon" })).toBe("Once at soon");
  expect(told("en", {})).toBeUndefined();
});

test("a time without an offset is that of the user's clocks, wherever the machine stands", () => {
  const at = (once_at: string, tz?: string) => {
    // The second argument is the zone that applies if the input names none.
    const trigger = buildTrigger({ once_at, tz }, "Asia/Shanghai");
    return trigger?.type === "once" && new Date(trigger.at).toISOString();
  };
  // Nine o'clock in Shanghai, eight hours ahead of UTC, is 01:00 UTC. New York is five hours
  // behind in December, which gives 14:00. An offset in the text itself outweighs the zone: 09:00
  // at +02:00 is 07:00.
  expect(at("2026-12-24T09:00")).toBe("2026-12-24T01:00:00.000Z");
  expect(at("2026-12-24T09:00", "America/New_York")).toBe("2026-12-24T14:00:00.000Z");
  expect(at("2026-12-24T09:00:00+02:00")).toBe("2026-12-24T07:00:00.000Z");
  expect(() => at("tomorrow")).toThrow("once_at is not a valid ISO datetime: tomorrow");
});

test("tools ask what pages ask, and hand on why it was refused", async () => {
  const asked: string[] = [];
  // Plays the plug-in's routes: each request is noted as one line, and the path /gone alone is
  // refused.
  const routes = {
    async request(path: string, { method, body }: RequestInit) {
      asked.push(`${method} ${path} ${body ?? ""}`.trim());
      return path === "/gone" ? new Response('{"error":"Gone"}', { status: 404 }) : new Response("{}");
    },
  };
  const conversation = { conversationId: "c1", defaultAgent: "pi", defaultTz: "UTC" };
  // The input is copied, so a call can't change the object "both", which is used twice.
  const call = (tool: string, input: object, context = conversation) =>
    callTool(routes as never, tool, { ...input }, context);
  const both = { name: "N", prompt: "P", cron_expr: "0 9 * * *", once_at: "2026-12-24T09:00" };
  // With both times given the cron expression wins, and once_at doesn't appear in the request. The
  // zone, agent and conversation are filled in from the context.
  await call("cron_create", both);
  // An action goes to an address of its own, and the new name isn't sent along. The slash in the
  // id is encoded, so it can't split the path.
  await call("cron_update", { id: "a/b", action: "pause", name: "New" });
  // Without an action the update is a PATCH, with the id in the path and not in the body.
  await call("cron_update", { id: "x", name: "New" });
  expect(asked).toEqual([
    'POST / {"name":"N","prompt":"P","trigger":{"type":"cron","expr":"0 9 * * *","tz":"UTC"},"agentId":"pi","conversationId":"c1","createdBy":"agent"}',
    "POST /a%2Fb/pause",
    'PATCH /x {"name":"New"}',
  ]);
  // The message carries method, path, status and the answer's text, so the agent can read why it
  // failed.
  await expect(call("cron_delete", { id: "gone" })).rejects.toThrow('DELETE /gone → 404: {"error":"Gone"}');
  await expect(call("cron_create", { name: "N", prompt: "P" })).rejects.toThrow("provide cron_expr");
  await expect(call("cron_create", both, { ...conversation, defaultAgent: "" })).rejects.toThrow(
    "agent is required",
  );
});
