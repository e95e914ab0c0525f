/*
 * Keeps connections to language models that run outside the platform: searching, probing, saving
 * and changing them. The central path is ensure, which refuses masked headers, probes the
 * connection, looks for the exact name and then updates or creates. The field tables pick the
 * caller's options apart and give them the names of the request body. Headers are masked on the
 * way out of list, inspect, ensure and update, so the refusal on the way in keeps a masked value
 * from being saved in place of the real one.
 */
import { type Given, listItems, named, snake } from "../../calls/body.ts";
import { maskedHeaders, refuseMasks } from "../../calls/connection.ts";
import type { Wire } from "../../core/values.ts";
import { CloudService } from "../service.ts";

const FILTER = snake("keyword", "serviceIds", "protocols", "statuses");
const LIST = snake("page", "pageSize");
const CONNECTION = snake("name", "provider", "userInputUrl", "useFullUrl", "model", "apiKey", "headers");
const UPDATE = { ...CONNECTION, ...snake("status") };

interface ConnectionInput extends Given<typeof CONNECTION> {
  name: string;
}

/** Language models elsewhere, with the keys to them. */
export class CloudThirdPartyLlmServicesService extends CloudService {
  async list(options: Given<typeof FILTER> & Given<typeof LIST> = {}): Promise<Wire[]> {
    // Paging goes at the top level of the body and the filters under `filter`, so two tables split
    // one flat options object.
    const body = { ...named(LIST, options), filter: named(FILTER, options) };
    return listItems(await this.executor.execute("thirdPartyModelServicesList", { body })).map(maskedHeaders);
  }

  /** One connection of that name exists afterwards. One that doesn't answer is never saved. */
  async ensure(
    input: ConnectionInput & { probeBeforeSave?: boolean; updateExisting?: boolean },
  ): Promise<Wire> {
    refuseMasks(input.headers);
    // Only an explicit false skips the probe; leaving the option out still probes.
    if (input.probeBeforeSave !== false) {
      const { passed, results } = await this.probe(input);
      const reasons = listItems(results).map(({ protocol, message }) => `${protocol}: ${message}`);
      // Anything but a literal true counts as failure, so an answer without `passed` stops here
      // too, before anything is written.
      if (passed !== true) throw new Error(`第三方 LLM 服务连通性探测失败：${reasons.join("；")}`);
    }
    const candidates = await this.list({ keyword: input.name, pageSize: 100 });
    // The keyword only narrows the search. The exact comparison decides, so "chat" can't end up
    // overwriting "chat-large".
    const existing = candidates.find(({ name }) => name === input.name);
    if (existing && input.updateExisting === false) return existing;
    if (existing) return this.update(String(existing.service_id), input);
    const body = named(CONNECTION, input);
    return maskedHeaders(await this.executor.execute("thirdPartyModelServicesCreate", { body }));
  }

  async inspect(serviceId: string): Promise<{ detail: Wire; verification: unknown }> {
    const record = await this.get(serviceId);
    // The verification is lifted out of the same record, with null when there has been none, so no
    // second request is needed.
    return { detail: maskedHeaders(record), verification: record.verify_result ?? null };
  }

  async update(serviceId: string, patch: Given<typeof UPDATE>): Promise<Wire> {
    refuseMasks(patch.headers);
    const request = { path: { service_id: serviceId }, body: named(UPDATE, patch) };
    return maskedHeaders(await this.executor.execute("thirdPartyModelServicesUpdate", request));
  }

  /** The one answer that holds the key itself. */
  revealApiKey(serviceId: string): Promise<Wire> {
    return this.executor.execute("thirdPartyModelServicesRevealApiKey", { path: { service_id: serviceId } });
  }

  delete(serviceId: string): Promise<Wire> {
    return this.executor.execute("thirdPartyModelServicesDelete", { path: { service_id: serviceId } });
  }

  get(serviceId: string): Promise<Wire> {
    return this.executor.execute("thirdPartyModelServicesGet", { path: { service_id: serviceId } });
  }

  probe(input: ConnectionInput): Promise<Wire> {
    return this.executor.execute("thirdPartyModelServicesProbe", { body: named(CONNECTION, input) });
  }
}
