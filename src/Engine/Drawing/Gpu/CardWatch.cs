using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Gpu;

/// <summary>Asks the card how long it draws a frame. Nobody waits for the answer: it is read when its turn comes round again.</summary>
sealed class CardWatch(GL gl)
{
    readonly uint[] questions = new uint[4];
    int frame;

    public void Begin()
    {
        ref uint question = ref questions[frame++ % questions.Length];
        if (question == 0) question = gl.GenQuery();
        else Read(question);
        gl.BeginQuery(QueryTarget.TimeElapsed, question);
    }

    public void End() => gl.EndQuery(QueryTarget.TimeElapsed);

    void Read(uint question)
    {
        gl.GetQueryObject(question, QueryObjectParameterName.ResultAvailable, out int isThere);
        if (isThere == 0) return;
        gl.GetQueryObject(question, QueryObjectParameterName.Result, out ulong nanoseconds);
        FrameTiming.Gpu = nanoseconds / 1e6f;
    }
}
