/*
 * Declares the tools with which an agent signs in to the platform, asks how the sign-in stands and
 * signs out. Their calls receive the sign-in object itself and hand the work straight to it, where
 * the cloud tools receive services. The catalogue puts this list into both editions.
 */
import { authTools, CREATE, LOCAL_WRITE, READ_ONLY } from "./definition.ts";
import { flag, optional, text, url } from "./fields.ts";

export const authToolDefinitions = authTools({
  vantrel_login: {
    title: "登录岚序",
    description:
      "通常直接无参数调用并复用已保存 Backend；仅切换环境时传 backend_base_url。平台类型会自动识别，探测失败时按 Private 继续登录。同时提供用户名和密码时使用密码登录，否则启动非阻塞 Device Flow。",
    annotations: CREATE,
    input: optional({
      backend_base_url: url.describe(
        "可选 Backend 地址；省略时优先复用环境变量或本地已保存地址，仅切换环境时提供。",
      ),
      username: text.describe("仅在用户明确选择密码登录时与 password 同时提供；Device Flow 登录时省略。"),
      password: text.describe("仅在用户明确选择密码登录时与 username 同时提供；默认省略以使用 Device Flow。"),
      verify_ssl: flag.describe("是否校验 Backend TLS 证书；省略时复用已保存设置，未保存时默认为 true。"),
    }),
    // Nothing here checks that username and password come together: every field is optional, and
    // what was given goes on as one object.
    call: (signIn, options) => signIn.login(options),
  },
  vantrel_login_status: {
    title: "查询岚序登录状态",
    description:
      "读取本地登录或 Device Flow 状态，不发起新的登录；凭证过期时返回已保存环境和推荐的无参数登录操作。",
    annotations: READ_ONLY,
    input: {},
    call: (signIn) => signIn.loginStatus(),
  },
  vantrel_logout: {
    title: "退出岚序",
    description: "清除本机保存的岚序登录凭证；岚序的其他客户端工具共用这份凭证，也会一并退出。",
    annotations: LOCAL_WRITE,
    input: {},
    call: (signIn) => signIn.logout(),
  },
});
