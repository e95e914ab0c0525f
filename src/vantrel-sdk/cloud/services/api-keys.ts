import { compactRecord, listItems } from "../../calls/body.ts";
import type { Wire } from "../../core/values.ts";
import { CloudService } from "../service.ts";

/** Keys belong to the user, not to a workspace. */
export class CloudApiKeysService extends CloudService {
  async list(): Promise<Wire[]> {
    return listItems(await this.executor.execute("keysList"), ["items", "list"]);
  }

  /** The platform doesn't say which key it has made: it is the one that wasn't there before. */
  async create({ name }: { name?: string } = {}): Promise<Wire> {
    const known = new Set((await this.list()).map((key) => key.key_id));
    await this.executor.execute("keysGenerate", { body: compactRecord({ key_name: name }) });
    const added = (await this.list()).filter((key) => !known.has(key.key_id));
    const created = (name && added.find((key) => key.name === name)) || added[0];
    if (!created) throw new Error("API Key 已创建，但列表响应中无法识别新 key_id；请重新查询列表");
    return created;
  }

  /** The one answer that holds the key itself. */
  reveal(keyId: string): Promise<Wire> {
    return this.executor.execute("keysShow", { path: { api_key_id: keyId } });
  }

  delete(keyId: string): Promise<Wire> {
    return this.executor.execute("keysDelete", { path: { api_key_id: keyId } });
  }
}
